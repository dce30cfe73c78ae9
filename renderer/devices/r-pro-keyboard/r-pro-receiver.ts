import { isRProReceiver } from "./r-pro-interfaces";

export { isRProReceiver } from "./r-pro-interfaces";

/** The result of asking a receiver, kept as long as its device object exists. */
interface Finding {
  modelKey: string;
  error: string;
}

const findings = new WeakMap<HIDDevice, Finding>();
const inspections = new WeakMap<HIDDevice, Promise<void>>();

/** Returns the model of the keyboard that the receiver is bound to, or "" if that isn't known yet. */
export function rProReceiverModel(device: HIDDevice): string {
  return findings.get(device)?.modelKey ?? "";
}

/** Returns why the receiver can't be used, as a text for the user. */
export function rProReceiverError(device: HIDDevice): string {
  return findings.get(device)?.error ?? "";
}

/** Asks every receiver for its keyboard, except those that are in use and known. */
export async function resolveRProReceivers(devices: readonly HIDDevice[]): Promise<void> {
  for (const device of devices.filter(isRProReceiver)) {
    // Two inspections of the same receiver would close it for each other.
    const running = inspections.get(device);
    if (running) await running;
    else if (!device.opened || !rProReceiverModel(device)) {
      const inspection = inspect(device).finally(() => inspections.delete(device));
      inspections.set(device, inspection);
      await inspection;
    }
  }
}

async function inspect(device: HIDDevice): Promise<void> {
  findings.delete(device);
  try {
    const { HIDManager } = await import("./r-pro-sdk");
    findings.set(device, { modelKey: await new HIDManager().inspectReceiverDevice(device), error: "" });
  } catch (error) {
    findings.set(device, { modelKey: "", error: error instanceof Error ? error.message : String(error) });
  }
}
