import compactLayout from "../../renderer/public/data/layouts/DT61USQMHMHEARGB.json";
import largeLayout from "../../renderer/public/data/layouts/VE75VIRADU.json";

/** Sensors and lamps are wired in 6 rows of 22. What has neither still has its place in every list. */
export const COLUMNS = 22;
export const SLOT_COUNT = 6 * COLUMNS;

/** A firmware program. It, not the board, decides which slot is which key. */
export interface Program {
  /** How it names itself in the product information. */
  readonly model: string;
  readonly version: string;
  /** Hundredths of a millimetre in one step, and steps from rest to the ground. */
  readonly step: number;
  readonly travel: number;
  readonly slots: ReadonlyMap<string, number>;
  /** Names of all slots: the key's code, or the number where there is no key. */
  readonly names: readonly string[];
  /** What is written on the keys, by slot: usages of the keyboard page. */
  readonly labels: ReadonlyMap<number, number>;
  /** Sensors under the ends of the space bar, beside its own. */
  readonly spaceSensors: readonly number[];
  /** The digit row gives F1 to F12 while Fn is held. */
  readonly functionRow: boolean;
}

type Details = Omit<Program, "slots" | "names" | "labels" | "spaceSensors"> & {
  /** Keys that lie elsewhere than in the layout file. */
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

/** The newest version of each. */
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
 * Programs before this one know no RS keys, tell a step of a tenth of a millimetre whatever theirs is, and keep an
 * action that is written on the key as zeros.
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
