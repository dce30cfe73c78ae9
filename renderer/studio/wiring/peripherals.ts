/*
 * Builds the ports for the headset's and the mice's controllers, on top of a common set that
 * differs only in the device type. `wireMouse` and the common set take some functions directly
 * from `page.selects` and `page.core`, so both must be filled before the wiring; the arrow
 * functions look up theirs when called.
 */
import type { PeripheralPorts } from "../../core/controllers";
import type { Studio } from "../../core/page";
import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { errorMessage } from "../../core/texts";
import type { HeadsetWiring } from "../../features/headset/context";
import type { MouseWiring } from "../../features/mouse/context";
import { touchProfile } from "../../features/profiles/records";
import { forgetShownProfile } from "../../features/profiles/shown-profile";
import { OV_CORDA_MODEL_KEY, PERIPHERAL_HEADSET, type PERIPHERAL_MOUSE } from "../../registry";

/** Returns the parts of the page that the headset's controller uses. */
export function wireHeadset(studio: Studio): HeadsetWiring {
  const { state, dom, page } = studio;
  return {
    dom,
    // Imported on demand, so the viewer's code is requested only when a viewer is wanted.
    loadViewer: () => import("../../device-3d/headset-viewer"),
    ports: {
      ...peripheralPorts(studio, "headset"),
      profileBusy: () =>
        state.profileBusy ||
        state.profileApplyingId !== "" ||
        page.readIn.settingsAreMixed(PERIPHERAL_HEADSET),
      connect: () => page.workspaces.chooseHeadset(),
      rememberedSkin: () =>
        page.discovery.readConnectedDeviceMemory().find(({ family }) => family === "headset")?.skin ?? "",
      // True means that a save was requested, not that it has finished. Without a profile shown
      // for the headset, nothing is saved.
      saveActiveProfile() {
        if (!page.profiles || !state.shownProfileIds.headset) return false;
        page.profiles.saveActiveProfile();
        return true;
      },
      changeProfile: (change) => changeActiveProfile(studio, OV_CORDA_MODEL_KEY, change),
    },
  };
}

/** Returns the parts of the page that the mice's controller uses. */
export function wireMouse(studio: Studio): MouseWiring {
  const { state, dom, page } = studio;
  return {
    dom,
    texts: { errorMessage },
    ports: {
      ...peripheralPorts(studio, "mouse"),
      saveActiveProfile: () => page.profiles?.saveActiveProfile(),
      destroySelects: page.selects.destroy,
      enhanceSelects: page.selects.enhanceAll,
      refreshSelect: page.selects.refresh,
      // Null while profiles are busy, as well as when the model has no active profile.
      activeProfile: (modelKey) => (state.profileBusy ? null : activeProfile(studio, modelKey)),
      onSkinChange: () => page.hub.renderDeviceHub(),
      onWaking(message: string) {
        // A message that arrives after the connecting phase is dropped, so it can't bring that
        // phase back.
        if (document.body.dataset.gatePhase === "connecting") page.gate.setGateState("connecting", message);
      },
      connect: () => page.workspaces.connectOpenMouse(),
      nativeHid: window.ovDesktop?.mouseHid ?? null,
    },
  };
}

const activeProfile = ({ state }: Studio, modelKey: string): ProfileRecord | null =>
  state.profiles.find(({ id }) => id === state.activeProfileIds[modelKey]) ?? null;

/**
 * Tells a change by identity, not by content: `change` must return a new object and leave the old
 * one alone. Returning `data` itself gives false and stores nothing, while `{ ...data }` counts as
 * a change even with equal values.
 */
function changeActiveProfile(
  studio: Studio,
  modelKey: string,
  change: (data: ProfileData) => ProfileData,
): boolean {
  const profile = activeProfile(studio, modelKey);
  const data = profile && change(profile.data);
  if (!data || data === profile.data) return false;
  profile.data = data;
  // Comes before persisting, so that the stored record includes it.
  touchProfile(profile);
  studio.page.profiles?.persistProfiles();
  return true;
}

function peripheralPorts(
  { state, page }: Studio,
  user: typeof PERIPHERAL_HEADSET | typeof PERIPHERAL_MOUSE,
): PeripheralPorts {
  return {
    log: page.core.log,
    // Taking and releasing the lock must name the same `user`, which is why both are bound to it
    // here.
    acquireHidTabLock: () => page.connection.acquireHidTabLock(user),
    releaseHidTabLock: () => page.connection.releaseHidTabLock(user),
    rememberPeripheral: (record) => page.startUp.rememberPeripheralWhenAccountReady(record),
    onConnectionChange: () => page.hub.renderDeviceHub(),
    forgetShownProfile: () => forgetShownProfile(state, user),
    // Keeps the state and the body's attribute in step; change both together.
    onSectionChange(section) {
      state.deviceLibrary.previewFeature = section;
      document.body.dataset.activeTab = section;
    },
  };
}
