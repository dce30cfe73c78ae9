import type { Studio } from "../core/page";
import type { DeviceLibraryState } from "../core/state/device-library";
import type { SetDeviceSurface, Surface } from "./surfaces";

export interface DevicePage {
  family: DeviceLibraryState["family"];
  view: Surface;
  /** For the status line, while the gate fades out. */
  message: string;
  /** What changes together with the page; it doesn't happen when another switch is running. */
  onSwap?(): void;
}

export interface FamilySwitch {
  /** From the gate or from another page of the studio. */
  openDevicePage(target: DevicePage): Promise<boolean>;
  /** The switch that is running has ended. */
  familySwitchSettled(): Promise<void>;
}

/** The rail's buttons have faded out by then. */
const SWAP_MS = 145;
/** Ends the switch where a hidden tab gets no animation frames. */
const FRAME_LIMIT_MS = 160;

export function createFamilySwitch({ state, page }: Studio, setDeviceSurface: SetDeviceSurface) {
  const { body } = document;
  let settled = Promise.resolve();

  /** False when another switch is running; then `onSwap` isn't called. */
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
      // The gate covers the page: it must not fade to what was there before.
      if (!body.classList.contains("is-studio-open")) setDeviceSurface(view);
      page.gate.enterStudio(message);
      return transitionDeviceFamily(family, () => {
        onSwap?.();
        setDeviceSurface(view);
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
