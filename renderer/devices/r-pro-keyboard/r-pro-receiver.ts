import { isRProReceiver } from "./r-pro-interfaces";

export { isRProReceiver } from "./r-pro-interfaces";

/** What was found out about a receiver, for as long as its device object lives. */
interface Finding {
  modelKey: string;
  error: string;
}

const findings = new WeakMap<HIDDevice, Finding>();
const inspections = new WeakMap<HIDDevice, Promise<void>>();

/** The model of the keyboard that the receiver is bound to; empty while that isn't known. */
export function rProReceiverModel(device: HIDDevice): string {
  return findings.get(device)?.modelKey ?? "";
}

/** Why the receiver can't be used, in words for the person. */
export function rProReceiverError(device: HIDDevice): string {
  return findings.get(device)?.error ?? "";
}

/** Asks every receiver among the devices for its keyboard, unless it is in use and known. */
export async function resolveRProReceivers(devices: readonly HIDDevice[]): Promise<void> {
  for (const device of devices.filter(isRProReceiver)) {
    // Two inspections of one receiver would close it under each other.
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
