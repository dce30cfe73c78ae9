import type { SuspendOptions } from "../../core/controllers";
import { $ } from "../../core/dom";
import type { Studio } from "../../core/page";
import type { DeviceLibraryState } from "../../core/state/device-library";
import { isMechanicalFamily } from "../../registry";

export type Surface = DeviceLibraryState["view"];

export type SetDeviceSurface = (view: Surface) => void;

export interface Surfaces {
  /** Pauses the 3D view while it can't be seen. */
  syncKeyboardViewerSuspension(options?: SuspendOptions): void;
}

/** Returns true if a keyboard's page is on screen, not the gate or another device. */
export function keyboardPageIsOpen({ deviceLibrary }: Pick<Studio["state"], "deviceLibrary">): boolean {
  return deviceLibrary.view === "studio" && document.body.classList.contains("is-studio-open");
}

/**
 * Creates the functions that show each page. Call it before the first change, because it remembers the
 * original place of shared elements.
 */
export function createSurfaces({
  state,
  dom,
  page,
}: Studio): Surfaces & { setDeviceSurface: SetDeviceSurface } {
  const regions: [region: HTMLElement | null, shown: (view: Surface) => boolean][] = [
    [dom.workspace, (view) => view === "studio"],
    [dom.inspector, (view) => view === "studio"],
    [dom.mechanicalStage, (view) => view === "studio" && isMechanicalFamily(state.deviceLibrary.family)],
    [dom.deviceHub, (view) => view !== "studio"],
    [dom.deviceHubLibrary, (view) => view === "hub"],
    [dom.tormakMouseWorkspace, (view) => view === "mouse"],
    [dom.ovCordaWorkspace, (view) => view === "headset"],
  ];
  const returnProfileSelect = homeOf(dom.profileSelect);
  const returnActivityLog = homeOf(dom.activityLog);
  const headsetLogMount = $("#ovCordaActivityLogMount");

  /** Moves the profile menu into the header of a device page, before its account button. */
  function lendProfileSelect(deviceButton: HTMLElement | null): void {
    const header = deviceButton?.parentElement;
    header?.querySelector("[data-account-trigger]")?.before(dom.profileSelect);
  }

  function placeProfileSelect(view: Surface): void {
    if (view === "mouse") lendProfileSelect(dom.tormakMouseDeviceButton);
    else if (view === "headset") lendProfileSelect(dom.ovCordaDeviceButton);
    else if (view === "studio") returnProfileSelect();
  }

  function placeActivityLog(view: Surface): void {
    const mount =
      view === "mouse" ? dom.tormakMouseActivityLogMount : view === "headset" ? headsetLogMount : null;
    if (!mount) returnActivityLog();
    else if (dom.activityLog.parentElement !== mount) mount.append(dom.activityLog);
  }

  function syncKeyboardViewerSuspension(options: SuspendOptions = {}): void {
    const suspended = page.background.desktopBackgrounded() || state.deviceLibrary.view !== "studio";
    state.riloViewer?.setSuspended?.(suspended, options);
  }

  /** Scrolls to the top with the next frame, which computes the layout anyway. */
  function scrollToTop(): void {
    window.scrollTo({ top: 0, left: 0, behavior: "instant" });
    dom.deviceHub.scrollTop = 0;
  }

  return {
    syncKeyboardViewerSuspension,

    setDeviceSurface(view) {
      state.deviceLibrary.view = view;
      for (const [region, shown] of regions) if (region) region.hidden = !shown(view);
      placeProfileSelect(view);
      placeActivityLog(view);
      page.mouse?.setVisible(view === "mouse");
      page.headset?.setVisible(view === "headset");
      syncKeyboardViewerSuspension();
      page.mechanical?.syncLightingPreview();
      dom.deviceHubButton.classList.toggle("is-active", view === "hub");
      requestAnimationFrame(scrollToTop);
    },
  };
}

/** Returns a function that moves an element back to its current place. */
function homeOf(element: HTMLElement): () => void {
  const { parentElement, nextSibling } = element;
  return () => {
    if (element.parentElement !== parentElement) parentElement?.insertBefore(element, nextSibling);
  };
}
