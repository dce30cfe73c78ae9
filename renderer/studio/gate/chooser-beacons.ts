/*
 * Drives two independent cues through hidden, active and settling, each with its own hide timer.
 * Showing cancels a pending hide, and settling starts the fade that ends in hiding. A missing
 * element turns every call into a no-op.
 */
import type { Studio } from "../../core/page";

/** Shows rings in the corner of the window where the browser opens its device chooser. */
export interface ChooserBeacons {
  showGamepadHidChooserBeacon(): void;
  settleGamepadHidChooserBeacon(): void;
  showFirmwareHidChooserBeacon(): void;
  settleFirmwareHidChooserBeacon(): void;
}

const HIDE_MS = 780;

export function createChooserBeacons({ dom }: Studio): ChooserBeacons {
  const gamepad = createBeacon(dom.gamepadHidChooserBeacon);
  const firmware = createBeacon(dom.firmwareHidChooserBeacon);
  return {
    showGamepadHidChooserBeacon: gamepad.show,
    settleGamepadHidChooserBeacon: gamepad.settle,
    showFirmwareHidChooserBeacon: firmware.show,
    // The dialog calls this at every redraw, which must not postpone the end.
    settleFirmwareHidChooserBeacon() {
      if (!firmware.settling()) firmware.settle();
    },
  };
}

function createBeacon(element: HTMLElement | null) {
  let hideTimer = 0;
  return {
    settling: () => Boolean(element?.classList.contains("is-settling")),

    show() {
      if (!element) return;
      // Without this, a timer from an earlier settle would hide the cue that is being shown again.
      clearTimeout(hideTimer);
      element.hidden = false;
      element.classList.remove("is-settling");
      element.classList.add("is-active");
    },

    settle() {
      if (!element || element.hidden) return;
      // A repeated settle starts the full 780 ms again, which is why the firmware cue checks
      // settling() first.
      clearTimeout(hideTimer);
      element.classList.replace("is-active", "is-settling");
      hideTimer = window.setTimeout(() => {
        element.hidden = true;
        element.classList.remove("is-settling");
      }, HIDE_MS);
    },
  };
}
