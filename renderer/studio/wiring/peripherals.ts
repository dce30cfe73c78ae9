import type { PeripheralPorts } from "../../core/controllers";
import type { Studio } from "../../core/page";
import type { ProfileData } from "../../core/state/profiles";
import { errorMessage } from "../../core/texts";
import type { HeadsetWiring } from "../../features/headset/context";
import type { MouseWiring } from "../../features/mouse/context";
import { touchProfile } from "../../features/profiles/records";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import type { HidUser } from "../connection/hid-tab-lock";

/** Returns the parts of the page that the headset's controller uses. */
export function wireHeadset(studio: Studio): HeadsetWiring {
  const { state, dom, page } = studio;
  return {
    dom,
    loadViewer: () => import("../../device-3d/headset-viewer"),
    ports: {
      ...peripheralPorts(studio, "headset"),
      profileBusy: () =>
        state.profileBusy || state.profileApplyingId !== "" || page.readIn.settingsAreMixed(),
      connect: () => page.workspaces.chooseHeadset(),
      rememberedSkin: () =>
        page.discovery.readConnectedDeviceMemory().find(({ family }) => family === "headset")?.skin ?? "",
      saveActiveProfile() {
        if (!page.profiles || state.deviceLibrary.profileModelKey !== OV_CORDA_MODEL_KEY) return false;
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
      saveActiveProfile: (modelKey) => saveMouseProfile(studio, modelKey),
      destroySelects: page.selects.destroy,
      enhanceSelects: page.selects.enhanceAll,
      refreshSelect: page.selects.refresh,
      activeProfileId: (modelKey) => (state.profileBusy ? "" : (state.activeProfileIds[modelKey] ?? "")),
      onSkinChange: () => page.hub.renderDeviceHub(),
      onWaking(message: string) {
        if (document.body.dataset.gatePhase === "connecting") page.gate.setGateState("connecting", message);
      },
      settleProfile: () => page.workspaces.settleMouseProfile(),
      nativeHid: window.ovDesktop?.mouseHid ?? null,
    },
  };
}

function changeActiveProfile(
  { state, page }: Studio,
  modelKey: string,
  change: (data: ProfileData) => ProfileData,
): boolean {
  const profile = state.profiles.find(({ id }) => id === state.activeProfileIds[modelKey]);
  const data = profile && change(profile.data);
  if (!data || data === profile.data) return false;
  profile.data = data;
  touchProfile(profile);
  page.profiles?.persistProfiles();
  return true;
}

/** Saves the mouse's profile, unless the user has left its page and another device's profiles are in use. */
function saveMouseProfile(studio: Studio, modelKey: string): void {
  const { state, page } = studio;
  if (state.deviceLibrary.profileModelKey === modelKey && !state.profileBusy) {
    page.profiles?.saveActiveProfile();
    return;
  }
  const data = page.mouse?.modelKey() === modelKey && page.mouse.profileDriver.snapshot();
  if (data) changeActiveProfile(studio, modelKey, ({ keyboardView }) => ({ ...data, keyboardView }));
}

function peripheralPorts({ state, page }: Studio, user: HidUser): PeripheralPorts {
  return {
    log: page.core.log,
    acquireHidTabLock: () => page.connection.acquireHidTabLock(user),
    releaseHidTabLock: () => page.connection.releaseHidTabLock(user),
    rememberPeripheral: (record) => page.startUp.rememberPeripheralWhenAccountReady(record),
    onConnectionChange: () => page.hub.renderDeviceHub(),
    onSectionChange(section) {
      state.deviceLibrary.previewFeature = section;
      document.body.dataset.activeTab = section;
    },
  };
}
