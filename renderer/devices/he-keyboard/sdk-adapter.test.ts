/*
 * Tests how the adapter prepares the SDK's manager: a late listener still hears an early reply,
 * key indexes are translated in both directions, and the device records follow the USB device.
 * `prepared` puts stub methods beside a fake protocol and hands the object to `prepareManager`,
 * which changes it in place. The tests then call members of that same object, so the calls run
 * through the installed wrappers while the stubs show what reached the SDK.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import { DT61_AL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry/usb-identities";
import { prepareManager, syncDeviceIdentity } from "./sdk-adapter";
import type { SdkDeviceIdentity } from "./sdk-types";

type Listener = (...values: unknown[]) => void;

/** An event emitter like the SDK's protocol object. */
function fakeProtocol() {
  const eventListeners = new Map<string, Listener[]>();
  return {
    eventListeners,
    gamePadKeys: [] as unknown[],
    curDevice: undefined as SdkDeviceIdentity | undefined,
    sendCommand: vi.fn(async (_command: string) => {}),
    emit(name: string, ...values: unknown[]) {
      const listeners = eventListeners.get(name) ?? [];
      // Listeners are removed before they run, so each hears one event, and one that registers
      // again while running waits for the next.
      eventListeners.delete(name);
      for (const listener of listeners) listener(...values);
    },
    once(name: string, listener: Listener) {
      eventListeners.set(name, [...(eventListeners.get(name) ?? []), listener]);
    },
  };
}

/**
 * `members` is spread last, so a `hidProtocol` in it replaces the fake one. The default layout is
 * one whose key indexes need a translation.
 */
function prepared<Members extends object>(members: Members, layoutName: string = DT61_AL_LAYOUT) {
  const manager = { hidProtocol: fakeProtocol(), ...members };
  prepareManager(manager as never, { getLayoutName: () => layoutName, getFirmwareModel: () => "" });
  return manager;
}

describe("a reply that comes before its listener", () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  async function heardBy(protocol: ReturnType<typeof fakeProtocol>) {
    const listener = vi.fn();
    protocol.once("reply", listener);
    // One microtask passes before the calls are read, so a reply that is handed over through a
    // resolved promise still counts.
    await Promise.resolve();
    return listener.mock.calls.flat();
  }

  it.each([
    ["1 ms later", 1, ["early"]],
    ["a second later", 1001, []],
  ])("is kept for a moment: a listener that is added %s", async (_case, wait, heard) => {
    const { hidProtocol } = prepared({});
    const sent = hidProtocol.sendCommand("read");
    // The command hasn't been awaited yet, so the reply arrives while no listener exists.
    hidProtocol.emit("reply", "early");
    await sent;
    vi.advanceTimersByTime(wait);
    expect(await heardBy(hidProtocol)).toEqual(heard);
  });

  it("isn't delivered to the next command, and isn't kept if the command failed", async () => {
    const { hidProtocol } = prepared({});
    const first = hidProtocol.sendCommand("read");
    hidProtocol.emit("reply", "first");
    await first;
    // Nothing is emitted during this command, so anything heard afterwards would be left over from
    // the first.
    const second = hidProtocol.sendCommand("read");
    await second;
    expect(await heardBy(hidProtocol)).toEqual([]);
    hidProtocol.emit("reply");

    const failing = fakeProtocol();
    // The failure is set up before the protocol is prepared, so the prepared `sendCommand` meets
    // the rejection and has to pass it on.
    failing.sendCommand.mockRejectedValue(new Error("unplugged"));
    prepared({ hidProtocol: failing });
    await expect(failing.sendCommand("read")).rejects.toThrow("unplugged");
    failing.emit("reply", "stray");
    expect(await heardBy(failing)).toEqual([]);
  });
});

describe("keys of a 61-size board", () => {
  // On the aluminum board, R-Shift has layout index 102 and slot 100. Slot 114 is a sensor without a key.
  const inSlot = { index: 100, name: "R-Shift" };
  const inLayout = { index: 102, name: "R-Shift" };

  // Only indexes that name a key change. The text "102" becomes the number 100, `setComboKey`
  // translates `keyIndex` but not its `keys`, and `advKey.index` stays 102 because it counts
  // entries of the advanced-key pool.
  it.each([
    ["setTrigger", [[inLayout]], [[inSlot]]],
    ["setDeadBand", [[inLayout], [inLayout]], [[inSlot], [inSlot]]],
    ["setKeyAxis", [[{ index: "102" }]], [[{ index: 100 }]]],
    [
      "setComboKey",
      [{ keyIndex: 102, keys: [inLayout], layer: "fn" }],
      [{ keyIndex: 100, keys: [inLayout], layer: "fn" }],
    ],
    ["setMacroValue", [{ key: inLayout, macroKey: {} }, "fn"], [{ key: inSlot, macroKey: {} }, "fn"]],
    [
      "setAdvancedKeys",
      [{ key: inLayout, advKey: { index: 102 } }],
      [{ key: inSlot, advKey: { index: 102 } }],
    ],
  ])("%s names the firmware's slot and leaves the caller's records alone", async (name, given, received) => {
    const method = vi.fn();
    // The copy is taken before the call, so a wrapper that wrote into the caller's records would
    // be noticed.
    const before = structuredClone(given);
    await (prepared({ [name]: method }) as unknown as Record<string, Listener>)[name]?.(...given);
    expect(method.mock.calls).toEqual([received]);
    expect(given).toEqual(before);
  });

  it("come back as layout keys, without the slots that have none", async () => {
    // Slot 100 becomes index 102, 114 is dropped, and 0 must not be mistaken for a missing index.
    // A null index is no number, so that record passes unchanged.
    const slots = [inSlot, { index: 114 }, { index: 0 }, { index: null }];
    const { readTriggerData, readDeadBand } = prepared({
      readTriggerData: async () => slots,
      readDeadBand: async () => ({ data: slots, success: true }),
    });
    const keys = [inLayout, { index: 0 }, { index: null }];
    expect(await readTriggerData()).toEqual(keys);
    expect(await readDeadBand()).toEqual({ data: keys, success: true });
  });

  it("are left alone on the 75-size board", async () => {
    const setTrigger = vi.fn();
    const list = [inLayout];
    await (prepared({ setTrigger }, OV75_RILO_LAYOUT).setTrigger as Listener)(list);
    // `toBe` demands the same array, not an equal copy: without a translation, the arguments go
    // straight to the SDK's method.
    expect(setTrigger.mock.calls[0]?.[0]).toBe(list);
  });
});

test("preparing a manager twice wraps it once, and the SDK gets the controller targets", async () => {
  const readTriggerData = vi.fn(async (_keys: object[]) => []);
  const manager = prepared({ readTriggerData });
  const wrapped = [manager.readTriggerData, manager.hidProtocol.sendCommand];
  prepareManager(manager as never, { getLayoutName: () => DT61_AL_LAYOUT, getFirmwareModel: () => "" });
  syncDeviceIdentity(manager as never);
  // Functions are compared by identity here. A second wrapper would translate twice: 102 would
  // become 100, which would then be looked up as a layout index again.
  expect([manager.readTriggerData, manager.hidProtocol.sendCommand]).toEqual(wrapped);
  expect(manager.hidProtocol.gamePadKeys).toHaveLength(58);
  expect(manager.hidProtocol.gamePadKeys).toContainEqual({
    name: "POV up",
    code: "arrowUp",
    code1: 24,
    hidCode: 29,
    code3: 0,
    code4: 0,
  });
});

test("the SDK's records follow the device, but a product name that it knows stays", () => {
  const manager = prepared({
    hidDevice: { productId: 0xc366, vendorId: 0x2e3c, productName: "VO61HE" },
    device: { pid: 1, vid: 2, product: "old" },
  });
  // This record has an outdated `pid`, no `vid` and its own product name. The first two are taken
  // from `hidDevice`, while the name stays; in `device`, all three are replaced.
  manager.hidProtocol.curDevice = { pid: 1, product: "VO61HE-AL" };
  syncDeviceIdentity(manager as never);
  expect(manager.device).toEqual({ pid: 0xc366, vid: 0x2e3c, product: "VO61HE" });
  expect(manager.hidProtocol.curDevice).toEqual({ pid: 0xc366, vid: 0x2e3c, product: "VO61HE-AL" });
});
