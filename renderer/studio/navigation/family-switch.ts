import type { Studio } from "../../core/page";
import type { DeviceLibraryState } from "../../core/state/device-library";
import type { SetDeviceSurface, Surface } from "./surfaces";

export interface DevicePage {
  family: DeviceLibraryState["family"];
  view: Surface;
  /** Shown in the status line while the gate fades out. */
  message: string;
  /** Makes changes together with the page. It isn't called if another switch is running. */
  onSwap?(): void;
}

export interface FamilySwitch {
  /** Opens a device's page, from the gate or from another page. */
  openDevicePage(target: DevicePage): Promise<boolean>;
  /** Resolves when the switch in progress has ended. */
  familySwitchSettled(): Promise<void>;
}

/** Time until the rail's buttons have faded out. */
const SWAP_MS = 145;
/** Ends the switch in hidden tabs, which get no animation frames. */
const FRAME_LIMIT_MS = 160;

export function createFamilySwitch({ state, page }: Studio, setDeviceSurface: SetDeviceSurface) {
  const { body } = document;
  let settled = Promise.resolve();

  /**
   * Switches to another device's page. Returns false, without calling `onSwap`, if another switch is running.
   */
  async function transitionDeviceFamily(
    family: DeviceLibraryState["family"],
    onSwap?: () => void,
  ): Promise<boolean> {
    if (state.deviceLibrary.switching) return false;
    state.deviceLibrary.switching = true;
    body.classList.add("is-rail-switching");
    let finish = () => {};
    settled = new Promise((resolve) => {
      finish = () => {
        body.classList.remove("is-rail-switching");
        state.deviceLibrary.switching = false;
        resolve();
      };
    });

    await new Promise((resolve) => setTimeout(resolve, SWAP_MS));
    try {
      state.deviceLibrary.family = family;
      body.dataset.deviceFamily = family;
      page.rail.render();
      page.firmware?.renderFirmwarePanel();
      onSwap?.();
    } finally {
      onNextFrame(finish);
    }
    return true;
  }

  return {
    transitionDeviceFamily,
    familySwitchSettled: () => settled,

    async openDevicePage({ family, view, message, onSwap }: DevicePage): Promise<boolean> {
      if (state.deviceLibrary.switching) return false;
      // Change the page while the gate covers it, so that the old one doesn't appear when the gate fades.
      if (!body.classList.contains("is-studio-open")) setDeviceSurface(view);
      page.gate.enterStudio(message);
      return transitionDeviceFamily(family, () => {
        onSwap?.();
        setDeviceSurface(view);
        if (view !== "hub") page.core.keepLogOf(state.deviceLibrary.profileModelKey);
      });
    },
  };
}

function onNextFrame(task: () => void): void {
  let done = false;
  const once = () => {
    if (done) return;
    done = true;
    task();
  };
  requestAnimationFrame(once);
  setTimeout(once, FRAME_LIMIT_MS);
}
