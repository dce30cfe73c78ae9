/**
 * The memory of a Garrow PRO for each onboard profile: single values, short blocks, and space for shortcuts
 * and macros.
 */

const STORE_BYTES = 0x1b4c;
const SLOTS = 16;
const STAGES = 8;

/** A part of the memory that is valid only as a whole: the sum of its bytes is 0x55. */
interface Unit {
  start: number;
  size: number;
}

function repeated(start: number, size: number, count: number): Unit[] {
  return Array.from({ length: count }, (_, index) => ({ start: start + size * index, size }));
}

const SINGLE_VALUES = [
  0x00, 0x02, 0x04, 0x08, 0x0a, 0x4c, 0x4e, 0x50, 0x52, 0xa7, 0xa9, 0xab, 0xad, 0xaf, 0xb1, 0xb3, 0xb5, 0xb7,
  0xb9, 0xbd, 0xbf, 0xe1, 0xe3, 0xe5, 0xe9, 0xef, 0xf1, 0xf3, 0xf5, 0xf7, 0xf9, 0x1b48, 0x1b4a,
];

const UNITS: readonly Unit[] = [
  ...SINGLE_VALUES.map((start) => ({ start, size: 2 })),
  ...repeated(0x0c, 4, STAGES),
  ...repeated(0x2c, 4, STAGES),
  ...repeated(0x60, 4, SLOTS),
  { start: 0xa0, size: 7 },
  { start: 0xeb, size: 4 },
  ...repeated(0x1b00, 6, STAGES),
];

/** Shortcuts and macros. They are checked when they are played. */
const FREE_AREAS: readonly Unit[] = [...repeated(0x100, 32, SLOTS), ...repeated(0x300, 384, SLOTS)];

const MAPPED = new Set(
  [...UNITS, ...FREE_AREAS].flatMap(({ start, size }) =>
    Array.from({ length: size }, (_, index) => start + index),
  ),
);

const sum = (bytes: Iterable<number>) => [...bytes].reduce((total, byte) => (total + byte) % 256, 0);

function put(store: Uint8Array, address: number, ...bytes: number[]): void {
  store.set([...bytes, (0x55 + 256 - sum(bytes)) % 256], address);
}

/** Factory DPI codes and colors of the eight stages. */
const FACTORY_STAGES = [
  [0x07, 0x00, 0xff0000],
  [0x0f, 0x00, 0x00ffff],
  [0x1f, 0x00, 0x00ff00],
  [0x3f, 0x00, 0xffffff],
  [0x7f, 0x00, 0xffff00],
  [0xef, 0x00, 0xffffff],
  [0xdf, 0x44, 0xffffff],
  [0x57, 0x88, 0xffffff],
] as const;

const FACTORY_BUTTONS = [
  [1, 1],
  [1, 2],
  [1, 4],
  [1, 8],
  [1, 16],
  [2, 1],
] as const;

/** Factory values of the Garrow PRO. Everything else is erased. */
const GARROW_VALUES: readonly (readonly [number, number])[] = [
  [0x00, 1],
  [0x02, 5],
  [0x04, 1],
  [0x0a, 1],
  [0xa9, 8],
  [0xab, 0],
  [0xaf, 0],
  [0xb1, 0],
  [0xe5, 8],
];

/** Returns the factory contents. With `fitted`, the mouse has every feature of the protocol. */
export function factoryStore(fitted: boolean): Uint8Array<ArrayBuffer> {
  const store = new Uint8Array(STORE_BYTES).fill(0xff);
  if (fitted) for (const { start, size } of UNITS) put(store, start, ...Array(size - 1).fill(0));
  for (const [address, value] of GARROW_VALUES) put(store, address, value);
  for (const [stage, [code, high, color]] of FACTORY_STAGES.entries()) {
    put(store, 0x0c + 4 * stage, code, code, high);
    put(store, 0x2c + 4 * stage, color >> 16, (color >> 8) % 256, color % 256);
    if (fitted) put(store, 0x1b00 + 6 * stage, 0x1f, 0x03, 0x1f, 0x03, 0);
  }
  for (const [slot, [type, param]] of FACTORY_BUTTONS.entries()) put(store, 0x60 + 4 * slot, type, param, 0);
  return store;
}

/** Returns what is wrong with data that was just written. A real mouse would malfunction without an error. */
export function storeFaults(store: Uint8Array, address: number, length: number): string[] {
  const end = address + length;
  const outside = Array.from({ length }, (_, index) => address + index).filter((byte) => !MAPPED.has(byte));
  const broken = UNITS.filter(
    ({ start, size }) =>
      start < end && address < start + size && sum(store.subarray(start, start + size)) !== 0x55,
  );
  return [
    ...outside.slice(0, 1).map((byte) => `Write outside the map at 0x${byte.toString(16)}`),
    ...broken.map(({ start }) => `Broken sum at 0x${start.toString(16)}`),
  ];
}
