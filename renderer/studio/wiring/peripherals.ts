import type { HidUser } from "../connection/hid-tab-lock";
import type { PeripheralRecord } from "../core/controllers";
import type { Studio } from "../core/page";

/** What the headset's controller is given of the page. */
export function wireHeadset(studio: Studio) {
  const { state, dom } = studio;
  return {
    dom,
    ports: {
      ...peripheralPorts(studio, "headset"),
      profileBusy: () => state.profileBusy || state.profileApplyingId !== "",
    },
  };
}

/** What the mice's controller is given of the page. */
export function wireMouse(studio: Studio) {
  const { dom, page } = studio;
  return {
    dom,
    ports: {
      ...peripheralPorts(studio, "mouse"),
      destroySelects: page.selects.destroy,
      enhanceSelects: page.selects.enhanceAll,
      refreshSelect: page.selects.refresh,
      onSkinChange: () => page.renderDeviceHub(),
      /** The desktop app reads one family past the browser, which can't. */
      nativeHid: window.ovDesktop?.mouseHid ?? null,
    },
  };
}

function peripheralPorts({ state, page }: Studio, user: HidUser) {
  return {
    log: page.log,
    acquireHidTabLock: () => page.acquireHidTabLock(user),
    releaseHidTabLock: () => page.releaseHidTabLock(user),
    rememberPeripheral: (record: PeripheralRecord) => page.rememberPeripheralWhenAccountReady(record),
    saveActiveProfile: () => page.profiles?.saveActiveProfile(),
    onConnectionChange: () => page.renderDeviceHub(),
    onSectionChange(section: string) {
      state.deviceLibrary.previewFeature = section;
      document.body.dataset.activeTab = section;
    },
  };
}
