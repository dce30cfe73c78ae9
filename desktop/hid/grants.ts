import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { OfferedDevice } from "./identities";

export const HID_GRANTS_FILENAME = "hid-grants.json";

/** Devices that the user has chosen before. The page may open them without asking again. */
export interface HidGrants {
  loadHidGrants(): void;
  rememberHidDevice(device: OfferedDevice): void;
  isGranted(device: OfferedDevice): boolean;
}

/** Returns a key that identifies the device after a restart too, when its device id has changed. */
export function deviceGrantKey(device: OfferedDevice): string {
  return [
    device.vendorId || "no-vendor",
    device.productId || "no-product",
    device.serialNumber || "no-serial",
    device.productName || device.name || "unknown",
    `${device.usagePage || "no-page"}:${device.usage || "no-usage"}`,
  ].join("|");
}

export function createHidGrants(file: () => string): HidGrants {
  let granted = new Set<unknown>();

  function saveHidGrants(): void {
    try {
      mkdirSync(dirname(file()), { recursive: true });
      writeFileSync(file(), JSON.stringify([...granted], null, 2));
    } catch (error) {
      console.warn("Could not persist HID grants:", error);
    }
  }

  return {
    loadHidGrants() {
      try {
        const keys: unknown = JSON.parse(readFileSync(file(), "utf8"));
        granted = new Set(Array.isArray(keys) ? keys : []);
      } catch {
        granted = new Set(); // no device was ever chosen, or the file is damaged
      }
    },
    rememberHidDevice(device) {
      granted.add(deviceGrantKey(device));
      saveHidGrants();
    },
    isGranted: (device) => granted.has(deviceGrantKey(device)),
  };
}
