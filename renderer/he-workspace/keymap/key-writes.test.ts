/*
 * Runs key writes and reads from the page down to a simulated keyboard, and compares three
 * results: the bytes the keyboard stores, the page's key maps and the logged messages. Most of the
 * cases break something on the way, such as a write, an answer or the connection, and check that
 * the page claims no more than the keyboard confirmed. Others let operations overlap, because key
 * writes take turns on the keyboard.
 */
import { describe, expect, test, vi } from "vitest";
import { passTimeAtOnce, pause } from "../../../simulator/he-keyboard/test/desk";
import { nextTask } from "../../devices/hid/next-task";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { toSdkKey } from "../keys/sdk-keys";
import { openKeymapDesk } from "./test/keyboard";

const ALUMINIUM = "VO61USQMJDLHEARGB";
const PLASTIC = "DT61USQMHMHEARGB";
/**
 * Both DT61 layouts run with both firmware strings, because a key's slot is worked out from the
 * layout name and the connected firmware together.
 */
const BOARDS = [
  [OV75_RILO_LAYOUT, ""],
  [DT61_AL_LAYOUT, ALUMINIUM],
  [DT61_AL_LAYOUT, PLASTIC],
  [DT61_PL_LAYOUT, PLASTIC],
  [DT61_PL_LAYOUT, ALUMINIUM],
] as const;

passTimeAtOnce();

test.each(BOARDS)("%s with firmware %s: the right keys get their actions", async (modelKey, firmware) => {
  const { page, state, to, stored, logged, keyboard } = await openKeymapDesk(modelKey, { firmware });
  const base = to({ ShiftRight: "Paste", AltRight: "MouseScrollDown", KeyQ: "AudioVolumeUp" });
  expect(await page.keymap.writeKeyMappingsVerified("Base", base, "default")).toBe(true);
  expect(await page.keymap.writeKeyMappingsVerified("Fn", to({ KeyA: "F13", Digit1: "F1" }), "fn")).toBe(
    true,
  );

  // Both layers are compared, so the zeros also show that neither write spilled into the other
  // layer at these keys.
  expect([stored("ShiftRight"), stored("AltRight"), stored("KeyQ")]).toEqual([
    { base: [13, 0xe0, 0x19, 0], fn: [0, 0, 0, 0] },
    { base: [12, 0xff, 1, 0], fn: [0, 0, 0, 0] },
    { base: [7, 0x10, 0, 0], fn: [0, 0, 0, 0] },
  ]);
  // Neither write names KeyFn, so its base action has to survive a write to the same layer.
  expect([stored("KeyA").fn, stored("KeyFn").base]).toEqual([
    [0, 0x68, 0, 0],
    [1, 0, 0, 0],
  ]);
  const codes = (layer: "default" | "fn") => [...state.keyMaps[layer].values()].map(({ code }) => code);
  expect(codes("default").sort()).toEqual(["AudioVolumeUp", "MouseScrollDown", "Paste"]);
  // On the Fn layer of a 61-size board, F1 is the key's factory action.
  expect(codes("fn").sort()).toEqual(modelKey === OV75_RILO_LAYOUT ? ["F1", "F13"] : ["F13"]);
  expect(logged).toEqual(["Base synced", "Fn synced"]);
  expect(keyboard.violations()).toEqual([]);
});

describe.each([[OV75_RILO_LAYOUT], [DT61_PL_LAYOUT]])("%s", (modelKey) => {
  test("overlapping edits are all kept, on the keyboard and on the page", async () => {
    const { page, state, stage, stored, indexOf } = await openKeymapDesk(modelKey);
    const edits = [
      ["Tab", "KeyA"],
      ["Space", "KeyS"],
      ["Enter", "KeyA"],
      ["Escape", "KeyD"],
    ] as const;
    const shown = () => ["KeyA", "KeyS", "KeyD"].map((key) => state.keyMaps.default.get(indexOf(key))?.code);
    // Collects what the page shows each time an edit finishes. Each callback runs up to its first
    // await before the next one starts, so every staged action is followed by its own apply call.
    const seen = new Set<string>();
    await Promise.all(
      edits.map(async ([action, key]) => {
        stage(action, key);
        await page.keymap.applyKeyMapping();
        seen.add(shown().join());
      }),
    );
    // A single entry means that no call finished before all four edits were on the page. KeyA was
    // edited twice, and the later Enter replaces Tab.
    expect([...seen]).toEqual(["Enter,Space,Escape"]);
    // The second byte is the HID usage: 0x28 is Enter, 0x2c Space and 0x29 Escape.
    expect(["KeyA", "KeyS", "KeyD"].map((key) => stored(key).base[1])).toEqual([0x28, 0x2c, 0x29]);
  });

  test.each([
    ["skipped-key", "Firmware read-back failed for 1 key. Not changed: A."],
    ["ignore-write", "Firmware read-back failed for 2 keys. Not changed: A, S."],
    ["forgotten-write", "Firmware persistence check failed for 2 keys. Not changed: A, S."],
    ["refuse-write", "The connection to the device failed. Reconnect it and try again."],
  ])("a failed write (%s) is reported, and the page doesn't change", async (fault, reason) => {
    const { page, state, to, keyboard, logged } = await openKeymapDesk(modelKey);
    keyboard.fail(fault, { after: 1 });
    const updates = to({ KeyA: "Tab", KeyS: "Tab" });
    // The delay adds a second read-back. "forgotten-write" passes the first one and is only
    // noticed by the second, hence its different message.
    const options = { persistenceDelayMs: 900 };
    expect(await page.keymap.writeKeyMappingsVerified("Preset", updates, "default", options)).toBe(false);
    expect(logged).toEqual([`Preset failed: ${reason}`]);
    // Actions enter the page's map only after the read-back has succeeded, so even the key that
    // was stored in the "skipped-key" case doesn't show up.
    expect(state.keyMaps.default.size).toBe(0);
  });
});

test("a layer is read completely even if the SDK answers before the page gets the last report", async () => {
  const { page, manager } = await openKeymapDesk(OV75_RILO_LAYOUT);
  const { packets } = await page.keymap.readFirmwareKeyMap("default");
  const send = ({ buffer }: Uint8Array) => {
    // The report ID has to be 1, because the layer reader drops reports with any other.
    const report = { reportId: 1, data: new DataView(buffer as ArrayBuffer) };
    manager.hidDevice?.dispatchEvent(Object.assign(new Event("inputreport"), report));
  };
  // Replays a real read with one report held back until a task after the answer. The answer's own
  // map is empty, so the keys counted below can only come from the reports.
  vi.spyOn(manager, "getLayoutKey").mockImplementation(async () => {
    const [last, ...others] = packets.toReversed() as Uint8Array[];
    for (const packet of others) send(packet);
    void nextTask().then(() => last && send(last));
    return { recKeys: new Map() };
  });
  expect((await page.keymap.readFirmwareKeyMap("default")).recKeys.size).toBeGreaterThan(70);
});

test("a binding whose answer is lost shows what the keyboard has", async () => {
  const { page, state, keyboard, indexOf, to, logged } = await openKeymapDesk(OV75_RILO_LAYOUT);
  keyboard.fail("lose-reply", { after: 1 });
  const updates = to({ KeyA: "Tab" });
  const bound = await page.keymap.bindKeysVerified("Combo key", "default", async (manager) => {
    const entries = updates.map(({ index, mapping }) => ({
      index,
      key: toSdkKey(page.core.sdkExports(), mapping),
    }));
    // The keyboard stores the key, but its answer is lost. The binding therefore counts as failed,
    // and the layer is read again, which brings Tab onto the page.
    await manager.setKey(entries, "default", {});
    return updates;
  });
  expect([bound, state.keyMaps.default.get(indexOf("KeyA"))?.code]).toEqual([false, "Tab"]);
  expect(logged).toEqual([expect.stringMatching(/^Combo key failed: .* didn't answer/)]);
});

test("changes that waited for an unplugged keyboard aren't written to another one", async () => {
  const { page, manager, to, keyboard, logged } = await openKeymapDesk(OV75_RILO_LAYOUT);
  const preset = page.keymap.writeKeyMappingsVerified("Preset", to({ KeyA: "Tab" }), "default", {
    persistenceDelayMs: 900,
  });
  const waiting = page.keymap.writeKeyMappingsVerified("Key mapping", to({ KeyS: "Tab" }), "default");
  // Unplugs the keyboard 300 ms into the preset's wait of 900 ms. The preset still holds its turn
  // then, so the second write hasn't started.
  await pause(300);
  keyboard.unplug();
  const next = await openKeymapDesk(OV75_RILO_LAYOUT);
  // The first page's manager now has a device again, so a check for any connected keyboard would
  // pass. Only comparing the device with the earlier one stops the preset.
  await manager.openDevice(next.manager.hidDevice);
  expect([page.core.hasDevice(), await preset, await waiting]).toEqual([true, false, false]);
  expect(logged).toEqual([
    "Preset failed: Keyboard disconnected before the preset was saved.",
    "Key mapping failed: Keyboard disconnected.",
  ]);
  expect(next.stored("KeyS").base).toEqual([0, 0, 0, 0]);
});

test("in Clean up mode, even if it has only just started, keys are neither read nor written", async () => {
  const { page, state, to, keyboard, logged } = await openKeymapDesk(OV75_RILO_LAYOUT);
  // Taken before anything is asked for, so that the comparison at the end shows whether a single
  // exchange reached the keyboard.
  const { exchanges } = keyboard;
  // The flag is set inside a turn, and the write and the read are requested without waiting for
  // that turn to end. Both must still be turned down.
  const pausing = page.keymap.inDeviceTurn(() => {
    state.cleanupModeBusy = true;
  });
  const written = page.keymap.writeKeyMappingsVerified("Key mapping", to({ KeyA: "Tab" }), "default");
  await expect(page.keymap.readFirmwareKeyMap("default")).rejects.toThrow("Clean up mode");
  await pausing;
  expect([await written, keyboard.exchanges]).toEqual([false, exchanges]);
  expect(logged).toEqual(["Key mapping failed: Restore the keyboard from Clean up mode first."]);
});
