import compactLayout from "../../renderer/public/data/layouts/DT61USQMHMHEARGB.json";
import largeLayout from "../../renderer/public/data/layouts/VE75VIRADU.json";

/** Sensors and lights are wired in 6 rows of 22. Positions without any are still in every list. */
export const COLUMNS = 22;
export const SLOT_COUNT = 6 * COLUMNS;

/** A firmware program. It decides which slot belongs to which key, not the board. */
export interface Program {
  /** The program's name in the product information. */
  readonly model: string;
  readonly version: string;
  /** Length of a step in hundredths of a millimeter, and the number of steps in the full travel. */
  readonly step: number;
  readonly travel: number;
  readonly slots: ReadonlyMap<string, number>;
  /** Names of all slots: the key's code, or the number if there is no key. */
  readonly names: readonly string[];
  /** What is printed on the keys, by slot, as usages of the keyboard page. */
  readonly labels: ReadonlyMap<number, number>;
  /** Additional sensors under the ends of the space bar. */
  readonly spaceSensors: readonly number[];
  /** True if the digit row sends F1 to F12 while Fn is held. */
  readonly functionRow: boolean;
}

type Details = Omit<Program, "slots" | "names" | "labels" | "spaceSensors"> & {
  /** Slots of keys that differ from the layout file. */
  moved?: Readonly<Record<string, number>>;
  spaceSensors?: readonly number[];
};

interface Layout {
  keys: { index: string; code: string; hidCode: string }[];
}

function program(layout: Layout, details: Details): Program {
  const { moved = {}, spaceSensors = [], ...rest } = details;
  const slots = new Map(layout.keys.map(({ code, index }) => [code, moved[code] ?? Number(index)]));
  const names = Array.from({ length: SLOT_COUNT }, (_, slot) => `slot ${slot}`);
  for (const [code, slot] of slots) names[slot] = code;
  const labels = new Map(
    layout.keys.map(({ code, hidCode }) => [slots.get(code) ?? 0, Number.parseInt(hidCode, 16)]),
  );
  return { ...rest, slots, names, labels, spaceSensors };
}

/** The latest version of each program. */
const PROGRAMS: readonly Program[] = [
  program(largeLayout, {
    model: "VE75VIRADU",
    version: "3.22.13",
    step: 10,
    travel: 40,
    functionRow: false,
  }),
  program(compactLayout, {
    model: "VO61USQMJDLHEARGB",
    version: "3.22.03",
    step: 10,
    travel: 40,
    functionRow: true,
    moved: { ShiftRight: 100, AltRight: 119, ContextMenu: 120, ControlRight: 121, KeyFn: 122 },
    spaceSensors: [114, 115, 117, 118],
  }),
  program(compactLayout, {
    model: "DT61USQMHMHEARGB",
    version: "3.22.04",
    step: 1,
    travel: 340,
    functionRow: true,
    moved: { ShiftRight: 102, AltRight: 120, ContextMenu: 121, ControlRight: 122, KeyFn: 124 },
  }),
];

/**
 * First version without the limits of older ones. Those don't support RS keys, always report a step of a
 * tenth of a millimeter, and store the action that is printed on a key as zeros.
 */
const FIRST_COMPLETE = "3.22";

export function isOldVersion(version: string): boolean {
  return version.localeCompare(FIRST_COMPLETE, "en", { numeric: true }) < 0;
}

export function programNamed(model: string): Program {
  const found = PROGRAMS.find((each) => each.model === model);
  if (!found) throw new Error(`No simulated keyboard runs "${model}".`);
  return found;
}
