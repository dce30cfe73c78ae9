/*
 * Stores macros and advanced keys in numbered slots, where null marks a free one. A write parses
 * its whole record first, then finds the slot, stores the result and answers with the slot's
 * number, which the sender needs if it asked for any free slot. Reads send the occupied slots one
 * after the other in the same layout that writes use. Both kinds share the code for choosing and
 * emptying slots.
 */
import { type Bytes, Refusal, word, wordAt } from "../frames";
import { isOldVersion } from "../programs";
import type { AdvancedKey, Macro } from "../settings";
import {
  actionAt,
  actionBytes,
  type Command,
  type Commands,
  exactly,
  oneOf,
  type Running,
  records,
  within,
} from "./command";

/** Requests the lowest free slot. */
const ANY_SLOT = 0xff;

const STEP = 8;
const MOST_STEPS = 32;
const LONGEST_PAUSE = 5000;

const RECORD = 40;
const POINTS = 4;
const KEYS = 8;
const MOST_KEYS = 4;
const LONGEST_HOLD = 200;
const TYPES: readonly AdvancedKey["type"][] = ["DKS", "Mod-Tap", "Toggle", "RS", "RKRT"];

/** Macro commands. A write replaces the macro in its slot. */
export const macros: Commands = {
  128: {
    run: ({ settings }) => settings.macros.flatMap((macro, slot) => (macro ? macroBytes(macro, slot) : [])),
  },
  0: {
    // The slot and the number of steps come before the steps, so 18 bytes hold two steps. A macro
    // without steps is not accepted.
    takes: (length) => length > 2 && (length - 2) % STEP === 0,
    run: ({ settings }, data) => {
      const macro = parseMacro(data);
      const slot = slotFor(settings.macros, data[0], "Macro slot");
      settings.macros[slot] = macro;
      return [slot];
    },
  },
  1: emptySlot(({ settings }) => settings.macros),
};

/** Commands for advanced keys. A slot has to be emptied before it can be written again. */
export const advancedKeys: Commands = {
  128: {
    // flatMap flattens arrays but not typed arrays, so the record has to be converted.
    run: ({ settings }) =>
      settings.advancedKeys.flatMap((key, slot) => (key ? Array.from(advancedBytes(key, slot)) : [])),
  },
  0: {
    takes: exactly(RECORD),
    run: ({ settings, version }, data) => {
      const key = parseAdvancedKey(data);
      if (key.type === "RS" && isOldVersion(version)) throw new Refusal("outOfRange", "RS key");
      const slot = slotFor(settings.advancedKeys, data[0], "Advanced key's slot");
      // A slot that was found through ANY_SLOT is null and passes. This stops writes that name an
      // occupied slot.
      if (settings.advancedKeys[slot]) throw new Refusal("inUse");
      settings.advancedKeys[slot] = key;
      return [slot];
    },
  },
  1: emptySlot(({ settings }) => settings.advancedKeys),
};

function slotFor(slots: readonly unknown[], asked: number | undefined, what: string): number {
  if (asked !== ANY_SLOT) return within(asked, 0, slots.length - 1, what);
  const free = slots.indexOf(null);
  if (free < 0) throw new Refusal("full");
  return free;
}

function emptySlot(slots: (keyboard: Running) => unknown[]): Command {
  return {
    takes: exactly(1),
    run: (keyboard, [slot]) => {
      const all = slots(keyboard);
      all[within(slot, 0, all.length - 1, "Slot")] = null;
    },
  };
}

/**
 * A step takes eight bytes: a zero, press or release, four bytes of action and two of pause, high
 * byte first.
 */
function macroBytes({ steps }: Macro, slot: number): number[] {
  const bytes = steps.flatMap(({ press, action, pause }) => [
    0,
    Number(press),
    ...actionBytes(action),
    ...word(pause),
  ]);
  return [slot, steps.length, ...bytes];
}

function parseMacro(data: Uint8Array): Macro {
  const steps = records(data.subarray(2), STEP);
  // The declared number of steps has to match the number that arrived.
  if (within(data[1], 1, MOST_STEPS, "Steps of a macro") !== steps.length) {
    throw new Refusal("malformed", `Macro of ${data[1]} steps with ${steps.length}`);
  }
  return {
    steps: steps.map((step) => ({
      press: within(step[1], 0, 1, "Press or release") === 1,
      action: actionAt(step, 2),
      pause: within(wordAt(step, 6), 0, LONGEST_PAUSE, "Pause"),
    })),
  };
}

function advancedBytes({ type, holdTime, points, keys }: AdvancedKey, slot: number): Bytes {
  const bytes = new Uint8Array(RECORD);
  bytes.set([slot, TYPES.indexOf(type) + 1, holdTime, keys.length, ...points]);
  for (const [index, { action, steps }] of keys.entries()) {
    // Four keys share the 32 bytes after the header, eight bytes each: key 2 starts at 8 + 2 * 32
    // / 4 = 24. Unused keys stay zero.
    bytes.set([...actionBytes(action), ...steps], KEYS + (index * (RECORD - KEYS)) / MOST_KEYS);
  }
  return bytes;
}

function parseAdvancedKey(data: Uint8Array): AdvancedKey {
  // Types count from 1, so 4 means "RS". A 0 looks up index -1 and yields undefined, which is not
  // in TYPES.
  const type = oneOf(TYPES, TYPES[(data[1] ?? 0) - 1], "Type of advanced key");
  const count = within(data[3], 1, MOST_KEYS, "Keys of an advanced key");
  return {
    type,
    holdTime: within(data[2], type === "Mod-Tap" ? 1 : 0, LONGEST_HOLD, "Hold time"),
    points: [...data.subarray(POINTS, KEYS)],
    keys: records(data.subarray(KEYS), (RECORD - KEYS) / MOST_KEYS)
      .slice(0, count)
      .map((key) => ({ action: actionAt(key), steps: [...key.subarray(4)] })),
  };
}
