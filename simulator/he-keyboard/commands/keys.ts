/*
 * Defines the commands that read and write what is stored for each key: both layers of the key
 * map, triggers, deadband and switch types. The layers travel in pages, while the other tables
 * share `slotTable`, which turns a description of one record into read, write and reset commands.
 * Writes check their data before they change a key, so a `Refusal` leaves the settings as they
 * were.
 */
import { type Bytes, Refusal, word, wordAt } from "../frames";
import { isOldVersion, type Program, SLOT_COUNT } from "../programs";
import { factoryDeadband, factoryTrigger, type KeySettings, type Trigger } from "../settings";
import {
  actionAt,
  actionBytes,
  type Command,
  type Commands,
  type Running,
  records,
  recordsOf,
  within,
} from "./command";

const KEYS_A_PAGE = 14;
const ACTION = 4;
const SWITCH_TYPES = ["Linear", "Light linear", "Silent linear"];

/** Key map with pages of 14 keys. Each page is written separately and takes effect at once. */
export const keyMap: Commands = {
  128: readLayer("base"),
  130: readLayer("fn"),
  0: writeLayer("base"),
  2: writeLayer("fn"),
};

export const travel: Commands = {
  128: {
    // One byte for the step, then the travel as a word. Old versions report a step of 10 whatever
    // the program's own step is.
    run: ({ program, version }) => [isOldVersion(version) ? 10 : program.step, ...word(program.travel)],
  },
};

/**
 * A record is the mode in byte 0, the actuation in bytes 1 and 2, and the two distances from bytes
 * 3 and 5. With the slot in front, a written entry has 8 bytes. An actuation of 0 is refused, but
 * a distance may be 0.
 */
export const triggers = slotTable<Trigger>({
  bytes: 7,
  read: ({ trigger }) => [
    trigger.mode,
    ...word(trigger.actuation),
    ...trigger.distances.flatMap((distance) => word(distance)),
  ],
  parse: (record, program) => ({
    mode: record[0] ?? 0,
    actuation: within(wordAt(record, 1), 1, program.travel, "Actuation"),
    distances: [distanceAt(record, 3, program), distanceAt(record, 5, program)],
  }),
  write: (key, trigger) => {
    key.trigger = trigger;
  },
  factory: factoryTrigger,
});

export const deadband = slotTable<KeySettings["deadband"]>({
  bytes: 4,
  read: ({ deadband: { top, bottom } }) => [...word(top), ...word(bottom)],
  parse: (record, program) => ({
    top: distanceAt(record, 0, program),
    bottom: distanceAt(record, 2, program),
  }),
  write: (key, value) => {
    key.deadband = value;
  },
  factory: factoryDeadband,
});

/**
 * There is no `factory` here, so this table gets no reset command.
 */
export const switchTypes = slotTable<number>({
  bytes: 1,
  read: ({ switchType }) => [switchType],
  // With three names in the list, 0 to 2 are accepted. A new name extends the range by itself.
  parse: ([type]) => within(type, 0, SWITCH_TYPES.length - 1, "Switch type"),
  write: (key, type) => {
    key.switchType = type;
  },
});

export const switchNames: Commands = {
  128: { run: () => new TextEncoder().encode(SWITCH_TYPES.join("\n")) },
};

function readLayer(layer: "base" | "fn"): Command {
  return {
    // The last page is shorter if the number of slots isn't a multiple of 14.
    run: ({ settings }) => ({
      pages: Array.from({ length: Math.ceil(SLOT_COUNT / KEYS_A_PAGE) }, (_, page) =>
        settings.keys
          .slice(page * KEYS_A_PAGE, (page + 1) * KEYS_A_PAGE)
          .flatMap((key) => actionBytes(key[layer])),
      ),
    }),
  };
}

function writeLayer(layer: "base" | "fn"): Command {
  return {
    takes: recordsOf(ACTION),
    run: ({ settings, program, version }, data, page) => {
      const first = page * KEYS_A_PAGE;
      const keys = settings.keys.slice(first, first + KEYS_A_PAGE);
      // A page must be written completely: 14 keys need 56 bytes. A page past the end has no keys
      // and would need 0 bytes, which `takes` already rejects, so it is refused too.
      if (data.length !== keys.length * ACTION) {
        throw new Refusal("malformed", `Key map page ${page} with ${data.length} bytes`);
      }
      for (const [index, key] of keys.entries()) {
        const action = actionAt(data, index * ACTION);
        // Compares as text: with a label of 4, the action 0, 4, 0, 0 matches "0,4,0,0". A slot
        // without a label gives "0,,0,0", which no action matches.
        const isLabel = action.join() === [0, program.labels.get(first + index), 0, 0].join();
        // Old versions store zeros in the base layer when a key is set to its own label, so
        // reading it back doesn't return what was written. The Fn layer keeps the action.
        key[layer] = layer === "base" && isLabel && isOldVersion(version) ? [0, 0, 0, 0] : action;
      }
    },
  };
}

interface SlotTable<T> {
  /** Length of a record, without its slot. */
  bytes: number;
  read(key: KeySettings): Bytes;
  parse(record: Uint8Array, program: Program): T;
  write(key: KeySettings, value: T): void;
  factory?(program: Program): T;
}

/**
 * Returns the commands of a table. It is read as a whole, written in entries with a slot and its record, and
 * reset by slot.
 */
function slotTable<T>({ bytes, read, parse, write, factory }: SlotTable<T>): Commands {
  // Looks up all slots before the first write, so one bad slot refuses the whole command. If a
  // slot occurs twice, the later entry wins.
  const apply = ({ settings }: Running, entries: { slot: number | undefined; value: T }[]) => {
    const keys = entries.map(({ slot, value }) => {
      const key = settings.keys[within(slot, 0, SLOT_COUNT - 1, "Slot")];
      return { key, value };
    });
    for (const { key, value } of keys) if (key) write(key, value);
  };
  const commands: Record<number, Command> = {
    128: { run: ({ settings }) => settings.keys.flatMap((key) => Array.from(read(key))) },
    0: {
      takes: recordsOf(1 + bytes),
      run: (keyboard, data) => {
        // All records are parsed before `apply` runs, so a bad value in the last one still
        // prevents every write.
        const entries = records(data, 1 + bytes).map((entry) => {
          return { slot: entry[0], value: parse(entry.subarray(1), keyboard.program) };
        });
        apply(keyboard, entries);
      },
    },
  };
  if (factory) {
    commands[0x01] = {
      takes: recordsOf(1),
      run: (keyboard, data) => {
        // Each data byte is a slot. `factory` is called anew for each one.
        const entries = Array.from(data, (slot) => ({ slot, value: factory(keyboard.program) }));
        apply(keyboard, entries);
      },
    };
  }
  return commands;
}

function distanceAt(record: Uint8Array, offset: number, { travel }: Program): number {
  return within(wordAt(record, offset), 0, travel, "Distance");
}
