import { touchProfile } from "../../features/profiles/records";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import type { HidUser } from "../connection/hid-tab-lock";
import type { PeripheralRecord } from "../core/controllers";
import type { Studio } from "../core/page";
import type { ProfileData } from "../core/state/profiles";
import { errorMessage } from "../core/texts";

/** What the headset's controller is given of the page. */
export function wireHeadset(studio: Studio) {
  const { state, dom, page } = studio;
  return {
    dom,
    /** The 3D library is too large to load before there is a headset to see. */
    loadViewer: () => import("../../device-3d/headset-viewer"),
    ports: {
      ...peripheralPorts(studio, "headset"),
      profileBusy: () =>
        state.profileBusy || state.profileApplyingId !== "" || page.readIn.settingsAreMixed(),
      /** The finish it had when it was connected last. */
      rememberedSkin: () =>
        page.discovery.readConnectedDeviceMemory().find(({ family }) => family === "headset")?.skin ?? "",
      /** False while another device's profiles are in use. */
      saveActiveProfile(): boolean {
        if (!page.profiles || state.deviceLibrary.profileModelKey !== OV_CORDA_MODEL_KEY) return false;
        page.profiles.saveActiveProfile();
        return true;
      },
      /** The headset's own profile, whichever device is on the page. False when there is none, or nothing to change. */
      changeProfile: (change: (data: ProfileData) => ProfileData) =>
        changeActiveProfile(studio, OV_CORDA_MODEL_KEY, change),
    },
  };
}

/** What the mice's controller is given of the page. */
export function wireMouse(studio: Studio) {
  const { dom, page } = studio;
  return {
    dom,
    texts: { errorMessage },
    ports: {
      ...peripheralPorts(studio, "mouse"),
      saveActiveProfile: (modelKey: string) => saveMouseProfile(studio, modelKey),
      destroySelects: page.selects.destroy,
      enhanceSelects: page.selects.enhanceAll,
      refreshSelect: page.selects.refresh,
      onSkinChange: () => page.hub.renderDeviceHub(),
      /** The desktop app reads one family past the browser, which can't. */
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

/** A write can end when the person has left the mouse's page, and the profiles in use are another device's. */
function saveMouseProfile(studio: Studio, modelKey: string): void {
  const { state, page } = studio;
  if (state.deviceLibrary.profileModelKey === modelKey && !state.profileBusy) {
    page.profiles?.saveActiveProfile();
    return;
  }
  const data = page.mouse?.modelKey() === modelKey && page.mouse.profileDriver.snapshot();
  if (data) changeActiveProfile(studio, modelKey, ({ keyboardView }) => ({ ...data, keyboardView }));
}

function peripheralPorts({ state, page }: Studio, user: HidUser) {
  return {
    log: page.core.log,
    acquireHidTabLock: () => page.connection.acquireHidTabLock(user),
    releaseHidTabLock: () => page.connection.releaseHidTabLock(user),
    rememberPeripheral: (record: PeripheralRecord) => page.startUp.rememberPeripheralWhenAccountReady(record),
    onConnectionChange: () => page.hub.renderDeviceHub(),
    onSectionChange(section: string) {
      state.deviceLibrary.previewFeature = section;
      document.body.dataset.activeTab = section;
    },
  };
}
