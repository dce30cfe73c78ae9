import type { Studio } from "../core/page";

/** A local test page opens a device of its own: it neither looks for others nor remembers them. */
export function deviceDiscoveryDisabled({ discovery, modes }: Studio["page"]): boolean {
  return (
    modes.rProPreviewEnabled() ||
    modes.hasLocalRilo3dTestUnlock() ||
    modes.hasLocalOvCordaTestUnlock() ||
    modes.hasLocalTormakMouseTestUnlock() ||
    discovery.automationSkipsAutoConnect()
  );
}
