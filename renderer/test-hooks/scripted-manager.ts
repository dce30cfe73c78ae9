import type { HeProtocol, HeSdkManager } from "../devices/he-keyboard/sdk-types";

type Operations = Omit<Partial<HeSdkManager>, "hidProtocol" | "hidDevice">;

/** A keyboard that is connected and knows only these operations. `protocol`: those of its raw reports. */
export function scriptedManager(operations: Operations, protocol: Partial<HeProtocol> = {}): HeSdkManager {
  return { hidDevice: { opened: true }, hidProtocol: protocol, ...operations } as unknown as HeSdkManager;
}
