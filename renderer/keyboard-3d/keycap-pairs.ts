/** Largest distance of a key from its row's mean, in layout pixels and in meters of the model. */
const LAYOUT_ROW_TOLERANCE = 18;
const MODEL_ROW_TOLERANCE = 0.0085;

export interface LayoutPlace {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface KeycapPlace {
  /** Position of the keycap's own node. */
  readonly x: number;
  readonly z: number;
  /** The middle of the keycap's shape. */
  readonly middleX: number;
  readonly middleZ: number;
}

export type KeycapPair<Key, Cap> = readonly [key: Key, cap: Cap];

/** Pairs a layout's keys with a model's keycaps by position, because the keycaps have no key names. */
export function pairKeycaps<Key extends LayoutPlace, Cap extends KeycapPlace>(
  keys: readonly Key[],
  caps: readonly Cap[],
  byPosition: boolean,
): KeycapPair<Key, Cap>[] {
  const sortedKeys = sortedByRows(
    keys,
    (key) => key.y,
    (key) => key.x,
    LAYOUT_ROW_TOLERANCE,
  );
  const sortedCaps = sortedByRows(
    caps,
    (cap) => cap.z,
    (cap) => cap.x,
    MODEL_ROW_TOLERANCE,
  );
  if (byPosition) return nearestPairs(sortedKeys, sortedCaps);
  return sortedKeys.flatMap((key, place) => {
    const cap = sortedCaps[place];
    return cap ? [[key, cap] as const] : [];
  });
}

/**
 * Returns the items in reading order: rows from the far edge, each from left to right. A row contains all items near
 * its mean.
 */
export function sortedByRows<Item>(
  items: readonly Item[],
  rowValue: (item: Item) => number,
  columnValue: (item: Item) => number,
  rowTolerance: number,
): Item[] {
  const rows: { mean: number; items: Item[] }[] = [];
  for (const item of items.toSorted((one, other) => rowValue(one) - rowValue(other))) {
    const value = rowValue(item);
    const row = rows.at(-1);
    if (row && Math.abs(value - row.mean) <= rowTolerance) {
      row.items.push(item);
      row.mean += (value - row.mean) / row.items.length;
    } else rows.push({ mean: value, items: [item] });
  }
  return rows.flatMap((row) => row.items.toSorted((one, other) => columnValue(one) - columnValue(other)));
}

/** Pairs keys and keycaps by distance, the closest ones first, after scaling both to the same square. */
function nearestPairs<Key extends LayoutPlace, Cap extends KeycapPlace>(
  keys: readonly Key[],
  caps: readonly Cap[],
): KeycapPair<Key, Cap>[] {
  const keyXs = shares(keys.map((key) => key.x + key.width / 2));
  const keyYs = shares(keys.map((key) => key.y + key.height / 2));
  const capXs = shares(caps.map((cap) => cap.middleX));
  const capZs = shares(caps.map((cap) => cap.middleZ));
  const pairs = keys.flatMap((key, k) =>
    caps.map((cap, c) => {
      const [x, y] = [(keyXs[k] ?? 0) - (capXs[c] ?? 0), (keyYs[k] ?? 0) - (capZs[c] ?? 0)];
      return { key, cap, cost: x * x + y * y };
    }),
  );
  const used = new Set<Key | Cap>();
  return pairs
    .toSorted((one, other) => one.cost - other.cost)
    .flatMap(({ key, cap }) => {
      if (used.has(key) || used.has(cap)) return [];
      used.add(key).add(cap);
      return [[key, cap] as const];
    });
}

function shares(values: readonly number[]): number[] {
  const least = Math.min(...values);
  const span = Math.max(...values) - least || 1;
  return values.map((value) => (value - least) / span);
}
