import type { Studio } from "../../core/page";
import { cleanupHoldsKeys } from "../../he-workspace/cleanup/holds-keys";

/** Work that must not be left alone, most serious first, and the message that the user gets. */
const BLOCKERS: readonly (readonly [running: (studio: Studio) => boolean, message: string])[] = [
  [
    ({ page }) => Boolean(page.firmware?.firmwareUpdateBusy() || page.firmware?.firmwareUpdateClaims()),
    "Keep Orvanta Studio open until the firmware operation finishes.",
  ],
  [
    ({ state, page }) => state.gamepadBusy || Boolean(page.gamepad?.activeGamepadTransition()),
    "Keep Orvanta Studio open until the controller-mode transition finishes.",
  ],
  [
    ({ state }) => cleanupHoldsKeys(state),
    "Restore the keyboard from Clean up mode before hiding Orvanta Studio.",
  ],
  [
    ({ state }) => state.calibration.active,
    "Finish or cancel keyboard calibration before hiding Orvanta Studio.",
  ],
  [
    ({ state }) => state.profileBusy || state.profileApplyingId !== "",
    "Wait for the active profile operation to finish before hiding Orvanta Studio.",
  ],
];

/** Returns why the window must stay on screen, or "" if it may be hidden. */
export function desktopBackgroundBlocker(studio: Studio): string {
  const blocker = BLOCKERS.find(([running]) => running(studio));
  return blocker?.[1] ?? studio.page.headset?.backgroundBlocker() ?? "";
}
