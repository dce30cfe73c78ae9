import type { HeProtocol, HeSdkManager } from "../devices/he-keyboard/sdk-types";

type Operations = Omit<Partial<HeSdkManager>, "hidProtocol" | "hidDevice">;

/**
 * Returns a connected keyboard that supports only these operations. `protocol` has those for its raw reports.
 */
export function scriptedManager(operations: Operations, protocol: Partial<HeProtocol> = {}): HeSdkManager {
  return { hidDevice: { opened: true }, hidProtocol: protocol, ...operations } as unknown as HeSdkManager;
}
