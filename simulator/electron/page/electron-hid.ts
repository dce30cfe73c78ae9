/*
 * Puts the desktop app's decisions between the page and a bench of simulated devices.
 * `requestDevice` reaches `openChooser`, which lets the shell select, and `getDevices` filters the
 * bench's devices by the shell's permission. Connect events pass the same check before the page
 * hears of them. The bench is restored before the plugged devices are noted as seen, so that
 * restored ones count as present from the start.
 */
import { Bench } from "../../bench";
import type { Passes } from "../../chooser";
import type { SimulatedDevice } from "../../hid/device";
import { ConnectionEvent } from "../../hid/host";
import { MODELS } from "../../models";
import { localStore } from "../../store";
import type { Unit } from "../../unit";
import type { OfferedDevice } from "../session";

export interface Shell {
  /** Returns the chosen device's id, or "". */
  select(devices: OfferedDevice[]): Promise<string>;
  allows(device: OfferedDevice): Promise<boolean>;
}

/**
 * Creates simulated devices with a `navigator.hid` that asks the desktop app where a browser would ask the
 * user.
 */
export function electronHid(shell: Shell): { bench: Bench; hid: EventTarget } {
  const bench = new Bench({
    models: MODELS,
    store: localStore(),
    hasGesture: () => navigator.userActivation.isActive,
    async openChooser(passes) {
      const units = bench.plugged().filter((unit) => unit.devices.some(passes));
      const id = await shell.select(units.map((unit) => offered(unit, passes)));
      // An id that matches none of the offered units counts as no choice.
      return units.find((unit) => unit.id === id) ?? null;
    },
  });
  bench.traits.grantsAll = true; // the desktop app decides each time instead
  const allowed = async (device: SimulatedDevice) => {
    // A device that is no longer plugged in is refused without asking the shell.
    const unit = bench.plugged().find(({ devices }) => devices.includes(device));
    return unit !== undefined && shell.allows(offered(unit, (other) => other === device));
  };

  class ElectronHid extends EventTarget {
    onconnect: ((event: Event) => void) | null = null;
    ondisconnect: ((event: Event) => void) | null = null;

    requestDevice(options?: HIDDeviceRequestOptions): Promise<HIDDevice[]> {
      return bench.hid.requestDevice(options as HIDDeviceRequestOptions);
    }

    async getDevices(): Promise<SimulatedDevice[]> {
      const devices = (await bench.hid.getDevices()) as unknown as SimulatedDevice[];
      const answers = await Promise.all(devices.map(allowed));
      // `Promise.all` keeps the order of the devices, so the same index gives each one's answer.
      return devices.filter((_device, index) => answers[index]);
    }
  }
  const hid = new ElectronHid();
  bench.restore();
  // Devices that were plugged in before the page started aren't announced.
  const seen = new WeakSet(bench.plugged().flatMap(({ devices }) => devices));
  const announce = (type: "connect" | "disconnect", device: SimulatedDevice) => {
    const event = new ConnectionEvent(type, device);
    hid[`on${type}`]?.(event);
    hid.dispatchEvent(event);
  };
  bench.hid.addEventListener("connect", async (event) => {
    const { device } = event as unknown as ConnectionEvent;
    // The shell may answer late. The device is marked as seen only after it allows it, so a
    // refused one stays unknown to the page.
    if (seen.has(device) || !(await allowed(device))) return;
    seen.add(device);
    announce("connect", device);
  });
  bench.hid.addEventListener("disconnect", (event) => {
    const { device } = event as unknown as ConnectionEvent;
    // The page isn't told about the removal of a device that it was never told about.
    if (seen.has(device)) announce("disconnect", device);
  });
  return { bench, hid };
}

/**
 * Returns a device as Electron describes it to the app: without usages, and with a made-up name if it has
 * none.
 */
function offered(unit: Unit, passes: Passes): OfferedDevice {
  // The first matching interface describes the whole unit, while the id is the unit's. Callers
  // have to pass a unit with at least one match.
  const [device] = unit.devices.filter(passes);
  if (!device) throw new Error(`${unit.name} has no such interface.`);
  const { vendorId, productId, productName, collections } = device;
  // Four hexadecimal digits each: vendor 1 and product 171 give "0001:00AB".
  const ids = [vendorId, productId].map((id) => id.toString(16).toUpperCase().padStart(4, "0")).join(":");
  return {
    deviceId: unit.id,
    name: productName || `Unknown Device (${ids})`,
    vendorId,
    productId,
    guid: unit.id,
    collections: structuredClone(collections),
  };
}
