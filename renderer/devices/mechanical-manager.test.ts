/*
 * Runs one set of tests against each row of `FAMILIES`, so that managers with different codecs
 * must behave alike on a simulated keyboard. Before each test, a new bench gets a keyboard, and a
 * manager is opened on it. Both are shared variables that tests assign again after plugging in
 * once more, while the bench stays and keeps what was stored. The tests write and read back,
 * inject a fault at one exchange after another, and close the manager during a command.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Bench } from "../../simulator/bench";
import { timerClock } from "../../simulator/clock";
import type { PlugOptions } from "../../simulator/firmware";
import type { DeviceHandle } from "../../simulator/handle";
import { passTimeAtOnce } from "../../simulator/test/time";
import { decodeRSeriesMacros, encodeRSeriesMacros } from "./mechanical-keyboard/r-series-macros";
import type { MacroEvent, MechanicalManager } from "./mechanical-manager";
import { decodeProSeriesMacros, encodeProSeriesMacros } from "./pro-keyboard/pro-series-macros";
import { decodeVo61ViaMacros, encodeVo61ViaMacros } from "./pro-keyboard/vo61-via-macros";
import { decodeRProMacros, encodeRProMacros } from "./r-pro-keyboard/r-pro-macros";
import { configDevice, layoutOf, plugAndOpen, readAll, simulatedDesk } from "./test/keyboards";

/**
 * One row of the test table: what differs between models, so that the tests themselves need no
 * branches for families.
 */
interface Family {
  modelKey: string;
  options?: PlugOptions;
  layers: number;
  /** Factory type, code1, code2 and code3 of the A key. */
  keyA: number[];
  /** Value of `colorMode` for a single color. */
  oneColor: number;
  /** True if a read succeeds even if one reply is lost. */
  recovers?: boolean;
  encode(macros: MacroEvent[][], memoryBytes?: number): Uint8Array;
  decode(image: Uint8Array): MacroEvent[][];
}

const KEY_A = [16, 0, 4, 0];
const PRO = {
  ...{ layers: 4, keyA: KEY_A, oneColor: 0 },
  ...{ encode: encodeProSeriesMacros, decode: decodeProSeriesMacros },
};
const R_PRO = { ...PRO, encode: encodeRProMacros, decode: decodeRProMacros };
const R_SERIES = {
  ...{ layers: 2, keyA: [32, 0, 4, 0], oneColor: 1 },
  ...{ encode: encodeRSeriesMacros, decode: decodeRSeriesMacros },
};

const FAMILIES: [string, Family][] = [
  ["OV75PROV2", { ...PRO, modelKey: "OV75PROV2", recovers: true }],
  [
    "first PRO firmware",
    { ...PRO, modelKey: "VO61PROFACTORY", options: { firmware: "first" }, recovers: true },
  ],
  [
    "VO61PRO",
    {
      modelKey: "VO61PRO",
      layers: 4,
      keyA: [0, 0, 4, 0],
      oneColor: 0,
      encode: encodeVo61ViaMacros,
      // The keyboard itself plays nothing if the end of the buffer is missing.
      decode: (image) => decodeVo61ViaMacros(image.at(-1) === 0 ? image : new Uint8Array()),
    },
  ],
  ["VO61RPRO", { ...R_PRO, modelKey: "VO61RPRO" }],
  ["OV87RPRO", { ...R_PRO, modelKey: "OV87RPRO" }],
  ["OV87RPRO by receiver", { ...R_PRO, modelKey: "OV87RPRO", options: { link: "receiver" }, recovers: true }],
  ["OV100RPRO", { ...R_PRO, modelKey: "OV100RPRO" }],
  ["OVR61", { ...R_SERIES, modelKey: "OVR61" }],
  ["OVR87", { ...R_SERIES, modelKey: "OVR87" }],
  ["OVR100", { ...R_SERIES, modelKey: "OVR100" }],
];

/** Returns taps of one key, enough to fill several frames. */
function taps(code: number, count: number): MacroEvent[] {
  // A press has no pause and a release has 20 ms, so 9 taps become 18 events in one flat list.
  return Array.from({ length: count }, () => [
    { type: 2, action: 1, code, delay: 0 },
    { type: 2, action: 2, code, delay: 20 },
  ]).flat();
}

/**
 * Updates an expected snapshot in place and keeps its order, because the snapshot is later
 * compared as a whole. A missing list or index throws, so a wrong slot can't pass unnoticed.
 */
function replace<Entry extends { index: number }>(entries: Entry[] | undefined, entry: Entry): void {
  const place = entries?.findIndex(({ index }) => index === entry.index) ?? -1;
  if (place < 0) throw new Error(`There is no entry ${entry.index}.`);
  entries?.splice(place, 1, entry);
}

/** Positions of exchanges, more than any of these writes has. */
const POSITIONS = Array.from({ length: 100 }, (_, position) => position);

passTimeAtOnce();

describe.each(FAMILIES)("%s", (_name, family) => {
  const { modelKey, options, layers, keyA, oneColor, recovers = false, encode, decode } = family;
  let bench: Bench;
  let keyboard: DeviceHandle;
  let manager: MechanicalManager;
  /** Slots by key code. */
  let slots: Record<string, number>;

  beforeEach(async () => {
    const { keys } = await layoutOf(modelKey);
    slots = Object.fromEntries(keys.map(({ code, index }) => [code, Number(index)]));
    // A new bench for each test keeps stored data and faults from reaching the next one.
    bench = simulatedDesk(timerClock());
    ({ keyboard, manager } = await plugAndOpen(bench, modelKey, options));
  });
  afterEach(() => expect(keyboard.violations()).toEqual([]));

  const slot = (code: string) => slots[code] ?? -1;
  // Builds an entry like the factory A key, but with another usage as code2. With `keyA` [16, 0,
  // 4, 0], usage 30 gives type 16, code1 0, code2 30 and code3 0.
  const entry = (code: string, usage: number) => {
    const [type = 0, code1 = 0, , code3 = 0] = keyA;
    return { index: slot(code), type, code1, code2: usage, code3 };
  };
  // Gives each code its own macro of nine taps. It reads the manager's memory size when called, so
  // a manager must be open by then.
  const macroImage = (...codes: number[]) =>
    encode(
      codes.map((code) => taps(code, 9)),
      manager.macroMemoryBytes,
    );

  test("what is written is stored on board, and nothing else changes", async () => {
    // This snapshot gets the same edits as the keyboard. Comparing it with a full read at the end
    // also reveals changes to anything that wasn't written.
    const expected = await readAll(manager, layers);
    expect(expected.keys[0]).toContainEqual(entry("KeyA", 4));

    const remaps = [entry("KeyB", 30), entry("KeyC", 31)];
    const older = [...remaps, entry("KeyA", 33)];
    // The second call starts before the first has ended. KeyA must end as 32, and would be 33 if
    // the calls ran in the wrong order.
    await Promise.all([manager.writeKeyMap(older, 1), manager.writeKey(entry("KeyA", 32), 1)]);
    for (const remap of [...remaps, entry("KeyA", 32)]) replace(expected.keys[1], remap);

    if (expected.colors.length > 0) {
      const colors = [{ index: slot("KeyQ"), r: 1, g: 2, b: 3 }];
      await manager.writeKeyColors(colors);
      for (const color of colors) replace(expected.colors, color);
    }

    const red = { hue: 0, saturation: 255, value: 255 };
    expected.lighting = {
      ...expected.lighting,
      ...red,
      mode: 3,
      brightness: 2,
      speed: 1,
      colorMode: oneColor,
    };
    await manager.setLightingEffect(3);
    await manager.writeLighting(expected.lighting);
    // Only some models have this light. If a manager reported one but had no method to write it,
    // the final comparison would fail.
    if (expected.accent) {
      expected.accent = { ...expected.accent, ...red, mode: 4, brightness: 9, speed: 3, colorMode: oneColor };
      await manager.writeKnobLighting?.(expected.accent);
    }

    expected.macros = macroImage(4, 5);
    await manager.writeMacroData(expected.macros);

    // Reading through a new connection proves that the values come from the keyboard's storage and
    // not from the old manager.
    keyboard.unplug();
    ({ keyboard, manager } = await plugAndOpen(bench, modelKey, options));
    expect(await readAll(manager, layers)).toEqual(expected);
    await manager.close();
    await expect(manager.readLighting()).rejects.toThrow(`${modelKey} is not connected.`);
  });

  test.each(["lose-request", "lose-reply", "late-reply", "double-reply"])(
    "%s: a read is correct or fails, and the next one succeeds",
    async (fault) => {
      const before = keyboard.exchanges;
      const truth = await manager.readKeyMap(0);
      const delay = options?.link ? 5200 : 2000;
      let failures = 0;
      // The clean read above shows how many exchanges there are. If it took 8, the fault hits
      // positions 7 down to 0, one in each round.
      for (let after = keyboard.exchanges - before - 1; after >= 0; after -= 1) {
        keyboard.fail(fault, { after, delay });
        const read = await manager.readKeyMap(0).catch((error: Error) => error.message);
        if (typeof read === "string") {
          expect(read).toMatch(new RegExp(`^${modelKey} did not answer`));
          failures += 1;
        } else expect(read).toEqual(truth);
        // A reply left over from the disturbed read must not be taken for an answer to this one.
        expect(await manager.readKeyMap(0)).toEqual(truth);
      }
      // A lost or late reply must cause at least one failure, unless the family recovers, which
      // also proves that the fault took effect. A doubled reply must cause none.
      expect(failures > 0).toBe(fault !== "double-reply" && !recovers);
    },
  );

  test("cut-reply: a read is correct or fails", async () => {
    const truth = await manager.readKeyMap(0);
    for (const after of POSITIONS.slice(0, 5)) {
      keyboard.fail("cut-reply", { after });
      // A rejection counts as correct here, so only a read that returns wrong data fails the test.
      expect(await manager.readKeyMap(0).catch(() => truth)).toEqual(truth);
    }
  });

  test("if the keyboard is unplugged during a write, every key has its old or its new action", async () => {
    const before = await manager.readKeyMap(1);
    const target = before.map((each) => ({ ...each, type: 0, code1: 7, code2: 8 }));
    // Only slots that belong to a key are written. The others must keep their old entry, which the
    // check below accepts.
    const remaps = target.filter(({ index }) => Object.values(slots).includes(index));
    for (const after of POSITIONS) {
      let disconnects = 0;
      manager.on("disconnected", () => (disconnects += 1));
      keyboard.fail("unplug", { after });
      const outcome = await manager.writeKeyMap(remaps, 1).catch((error: Error) => error.message);
      // The write resolves without a value once the unplugging comes too late to interrupt it. By
      // then, at least positions 0 to 6 must have been tried.
      if (outcome === undefined) return expect(after).toBeGreaterThan(6);
      expect(outcome).toBe(`${modelKey} disconnected.`);
      // The event may arrive after the write has rejected. The count starts at 0 in each round, so
      // a second event would also be noticed if it came by then.
      await vi.waitFor(() => expect(disconnects).toBe(1));
      ({ keyboard, manager } = await plugAndOpen(bench, modelKey, options));
      for (const [place, key] of (await manager.readKeyMap(1)).entries()) {
        // Entries are compared whole, so a new type with an old code fails.
        expect([before[place], target[place]]).toContainEqual(key);
      }
      // Each round must start from the old map, or the next one couldn't tell old from new.
      await manager.writeKeyMap(
        before.filter(({ index }) => Object.values(slots).includes(index)),
        1,
      );
    }
    throw new Error("The write never ended.");
  });

  test("if the keyboard is unplugged while macros are written, none is incomplete afterwards", async () => {
    await manager.writeMacroData(macroImage(4, 5, 6));
    const old = decode(await manager.readMacroData());
    const image = macroImage(7, 8);
    // A deep copy can't change with later writes, so every round can return to the three old
    // macros.
    const full = structuredClone(keyboard.memory());
    for (const after of POSITIONS) {
      keyboard.fail("unplug", { after });
      const outcome = await manager.writeMacroData(image).catch((error: Error) => error.message);
      if (outcome === undefined) return expect(after).toBeGreaterThan(10);
      // The keyboard is unplugged, so its memory is examined directly instead of through the
      // manager.
      const { macros } = keyboard.memory() as { macros: Uint8Array };
      const left = decode(macros).filter((events) => events.length > 0);
      // Allowed are no macros, all three old ones or both new ones. A mixture or a shortened macro
      // matches none of these.
      expect([[], old.slice(0, 3), decode(image).slice(0, 2)]).toContainEqual(left);
      ({ keyboard, manager } = await plugAndOpen(bench, modelKey, options));
      keyboard.firmware.restore(full);
    }
    throw new Error("The write never ended.");
  });

  test("closing ends a waiting command, and the keyboard can be opened again", async () => {
    // Both handlers are attached before closing, so a rejection is never left unhandled.
    const waiting = manager.readLighting().then(
      () => "answered",
      (error: Error) => error.message,
    );
    await manager.close();
    // The result depends on whether the command was answered, interrupted or not yet started when
    // the connection closed.
    expect(["answered", `${modelKey} connection closed.`, `${modelKey} is not connected.`]).toContain(
      await waiting,
    );
    await manager.openDevice(await configDevice(bench, modelKey));
    expect((await manager.readKeyMap(0)).length).toBeGreaterThan(60);
  });
});
