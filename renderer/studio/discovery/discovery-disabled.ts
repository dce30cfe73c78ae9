import type { Studio } from "../../core/page";

/**
 * Returns true on local test pages. They open their own device, and neither look for others nor remember
 * them.
 */
export function deviceDiscoveryDisabled({ discovery, modes }: Studio["page"]): boolean {
  return (
    modes.rProPreviewEnabled() ||
    modes.hasLocalRilo3dTestUnlock() ||
    modes.hasLocalOvCordaTestUnlock() ||
    modes.hasLocalTormakMouseTestUnlock() ||
    discovery.automationSkipsAutoConnect()
  );
}
