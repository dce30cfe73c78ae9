import type { Studio } from "../core/page";
import { bindAccount } from "./account";
import { bindAccountButtons } from "./account-buttons";
import { bindCleanupGuard } from "./cleanup-guard";
import { bindDrawers } from "./drawers";
import { bindGamepad } from "./gamepad";
import { bindHardwareProfile } from "./hardware-profile";
import { bindHeader } from "./header";
import { bindHidConnect } from "./hid-connect";
import { bindKeys } from "./keys";
import { bindLighting } from "./lighting";
import { bindLinuxSetup } from "./linux-setup";
import { bindOutsideClicks } from "./outside-clicks";
import { bindPerformance } from "./performance";
import { bindProfiles } from "./profiles";
import { bindRail } from "./rail";
import { bindSliders } from "./sliders";
import { bindTrigger } from "./trigger";
import { bindTypingTest } from "./typing-test";
import { bindVisibility } from "./visibility";
import { bindWindow } from "./window";

/**
 * Listeners on the document and on the window run in this order, so it is part of what they do. The controls of
 * a screen are bound in a file of their own, which joins at the end.
 */
const IN_ORDER: readonly ((studio: Studio) => void)[] = [
  // Before any other click listener, since it keeps clicks from all of them.
  bindCleanupGuard,
  bindRail,
  bindHeader,
  bindAccountButtons,
  bindProfiles,
  // Before the listener that closes everything else on Escape.
  bindAccount,
  bindOutsideClicks,
  bindKeys,
  bindWindow,
  bindLinuxSetup,
  bindHidConnect,
  bindVisibility,
  bindSliders,
  bindTypingTest,
  bindDrawers,
  bindTrigger,
  bindPerformance,
  bindLighting,
  bindHardwareProfile,
  bindGamepad,
];

/** Once: a second call would do everything twice. */
export function bindEvents(studio: Studio): void {
  for (const bind of IN_ORDER) bind(studio);
}
