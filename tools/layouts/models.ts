import { PLATES, type Plate } from "./plates";

/** The four numbers that a mechanical keyboard stores for a key's factory action. */
export type FactoryMapping = [type: number, code1: number, code2: number, code3: number];

/** Everything in a layout file except the positions of the keys. */
export interface LayoutModel {
  key: string;
  plate: Plate;
  /** The keyboard's address of each key, in drawing order. */
  slots: readonly number[];
  /** Codes, names and other fields that differ from those of the plate or the library. */
  keys?: Readonly<Record<string, object>>;
  /** Returns the factory mapping of keys that don't have one in `keys`. */
  factoryMapping?: (usage: number) => FactoryMapping;
  slotCount?: number; // mechanical keyboards only
  matrixColumns?: number; // set if the slots are positions in a matrix, which the keyboard addresses by row and column
}

const HE_61_ALUMINIUM = slots("22-34 36, 44-56 58, 66 68-78 80, 88 90-99 102, 110-112 116 119-122");
const HE_61_PLASTIC = slots("22-34 36, 44-56 58, 66 68-78 80, 88 90-99 102, 110-112 116 120-122 124");
const HE_75 = slots(
  "0 2-14, 15, 22-34 36-37, 44-56 58-59, 66 68-78 80-81, 88 90-99 101-103, 110-112 116 120-121 123-125",
);
const SIZE_87 = slots("0 2-16, 17-33, 34-50, 51-62 64, 68-78 81 83, 85-87 90 95-101");
const SIZE_100 = slots(
  "0-18, 21-34 36-39, 42-55 57-60, 63-74 76 78-80, 84-94 96 98-102, 105-107 110 115-122",
);

const FN_SELECTOR = { code1: "1", code3: "0", code4: "0" };
const PRO_FN: FactoryMapping = [80, 2, 0, 0];

export const LAYOUT_MODELS: readonly LayoutModel[] = [
  { key: "DT61USQMHMHEARGB", plate: PLATES.size61, slots: HE_61_ALUMINIUM, keys: { KeyFn: FN_SELECTOR } },
  { key: "DT61USQMHMHEPLRGB", plate: PLATES.size61, slots: HE_61_PLASTIC, keys: { KeyFn: FN_SELECTOR } },
  { key: "VE75VIRADU", plate: PLATES.size75, slots: HE_75 },
  {
    key: "VO61PRO",
    plate: PLATES.size61,
    slots: sixteenColumns(HE_61_ALUMINIUM),
    keys: { Escape: { factoryMapping: [0, 124, 22, 0] }, KeyFn: { factoryMapping: [0, 82, 34, 0] } },
    factoryMapping: (usage) => [0, usage >> 8, usage & 0xff, 0],
    slotCount: 96,
    matrixColumns: 16,
  },
  {
    key: "VO61PROFACTORY",
    plate: PLATES.size61,
    slots: sixteenColumns(HE_61_ALUMINIUM),
    keys: { KeyFn: { factoryMapping: PRO_FN } },
    slotCount: 128,
  },
  {
    key: "OV75PROV2",
    plate: PLATES.size75,
    slots: sixteenColumns(HE_75),
    keys: {
      KeyFn: { factoryMapping: PRO_FN },
      RotaryKnob: { code: "AudioVolumeMute", name: "Knob", factoryMapping: [48, 226, 0, 0] },
    },
    slotCount: 128,
  },
  {
    key: "VO61RPRO",
    plate: PLATES.size61,
    slots: sixteenColumns(HE_61_ALUMINIUM),
    keys: { KeyFn: { factoryMapping: PRO_FN } },
    slotCount: 128,
  },
  {
    key: "OV87RPRO",
    plate: PLATES.size87,
    slots: SIZE_87,
    keys: { KeyFn: { factoryMapping: PRO_FN } },
    slotCount: 128,
  },
  {
    key: "OV100RPRO",
    plate: PLATES.size100,
    slots: SIZE_100,
    keys: { KeyFn: { factoryMapping: PRO_FN } },
    slotCount: 128,
  },
  {
    key: "OVR61",
    plate: PLATES.size61,
    slots: slots("0-13, 14-27, 28-39 41, 42-52 55, 56-58 61 66-69"),
    slotCount: 70,
  },
  { key: "OVR87", plate: PLATES.size87, slots: SIZE_87, slotCount: 102 },
  { key: "OVR100", plate: PLATES.size100, slots: SIZE_100, slotCount: 126 },
];

/** Reads "22-34 36, 44" as 22 to 34, 36 and 44. A comma marks the start of a new row. */
function slots(text: string): number[] {
  return text.split(/,? /).flatMap((range) => {
    const [first = 0, last = first] = range.split("-").map(Number);
    return Array.from({ length: last - first + 1 }, (_, place) => first + place);
  });
}

/** Converts positions from the 22 columns per row of Hall-effect boards to the 16 of PRO boards. */
function sixteenColumns(places: readonly number[]): number[] {
  return places.map((place) => Math.floor(place / 22) * 16 + (place % 22));
}
