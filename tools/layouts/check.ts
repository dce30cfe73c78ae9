/*
 * Looks for contradictions in key tables and returns them as sentences, so an empty list means
 * that none was found. Layouts are tested for reused slots, repeated codes, slots past the end and
 * overlapping rectangles, the library for repeated codes alone.
 */
import type { KeyGroup, RawLayout, RawLayoutKey } from "../../renderer/registry/key-records";

/** Returns the faults of a layout file, one sentence each. */
export function layoutFaults(file: RawLayout): string[] {
  const faults = [
    ...repeats(file.keys.map((key) => key.index)).map((index) => `slot ${index} is used twice`),
    ...repeats(file.keys.map((key) => key.code)).map((code) => `${code} appears twice`),
  ];
  // Slots count from 0, so with 70 slots the last valid index is 69.
  const slotCount = file.keySlotCount ?? 132;
  file.keys.forEach((key, place) => {
    if (Number(key.index) >= slotCount) faults.push(`${key.code} lies beyond the last slot`);
    for (const other of file.keys.slice(place + 1)) {
      if (overlap(key, other)) faults.push(`${key.code} and ${other.code} overlap`);
    }
  });
  return faults;
}

export function libraryFaults(groups: readonly KeyGroup[]): string[] {
  const codes = groups.flatMap((group) => group.keys.map((key) => key.code));
  return repeats(codes).map((code) => `${code} appears twice`);
}

function repeats(values: string[]): string[] {
  return values.filter((value, place) => values.indexOf(value) !== place);
}

function overlap(one: RawLayoutKey, other: RawLayoutKey): boolean {
  // Touching edges count as apart. Two keys overlap if neither axis separates them.
  const apart = (from: "x" | "y", size: "width" | "height") =>
    Number(one[from]) + Number(one[size]) <= Number(other[from]) ||
    Number(other[from]) + Number(other[size]) <= Number(one[from]);
  return !apart("x", "width") && !apart("y", "height");
}
