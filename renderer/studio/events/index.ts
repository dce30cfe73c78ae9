import type { Studio } from "../../core/page";
import { bindAccount } from "./account";
import { bindCalibrationKeys } from "./calibration-keys";
import { bindCleanupGuard } from "./cleanup-guard";
import { bindDrawers } from "./drawers";
import { bindHeader } from "./header";
import { bindHidConnect } from "./hid-connect";
import { bindKeys } from "./keys";
import { bindLinuxSetup } from "./linux-setup";
import { bindNumberFields } from "./number-fields";
import { bindOutsideClicks } from "./outside-clicks";
import { bindProfiles } from "./profiles";
import { bindRail } from "./rail";
import { bindVisibility } from "./visibility";
import { bindWindow } from "./window";

/**
 * Listeners on the document and window run in this order, and depend on it. A screen binds its own controls
 * in its folder.
 */
const IN_ORDER: readonly ((studio: Studio) => void)[] = [
  // Must come before all other click listeners, because it blocks clicks for them.
  bindCleanupGuard,
  bindRail,
  bindHeader,
  bindProfiles,
  // Must come before the listener that closes everything else on Escape.
  bindAccount,
  bindOutsideClicks,
  bindKeys,
  bindWindow,
  bindLinuxSetup,
  bindHidConnect,
  bindVisibility,
  bindDrawers,
  bindCalibrationKeys,
  bindNumberFields,
];

/** Binds all events. Call it only once, or everything happens twice. */
export function bindEvents(studio: Studio): void {
  for (const bind of IN_ORDER) bind(studio);
}
