import { lastingStorage } from "./lasting-storage";

/**
 * Returns the parsed JSON that the page's storage has under a key. Returns null if there is none, if it is
 * malformed, or if the browser refuses storage. Store only conveniences there: the page must work without it.
 */
export function readStored(key: string, storage?: Storage): unknown {
  try {
    return JSON.parse((storage ?? localStorage).getItem(key) ?? "null");
  } catch {
    return null;
  }
}

/** Stores a value as JSON. Returns false if the storage is full or refused. */
export function writeStored(key: string, value: unknown, storage?: Storage): boolean {
  try {
    (storage ?? lastingStorage).setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns true for objects that aren't arrays. Use it for data of unknown form, from the storage, a file or
 * the account.
 */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Returns the member at the end of a path, or undefined if any part of the path is missing. */
export function member(value: unknown, ...path: string[]): unknown {
  return path.reduce((found, name) => (isRecord(found) ? found[name] : undefined), value);
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Returns a copy with only these members, in this order. */
export function pick<From extends object, Name extends keyof From>(
  from: From,
  ...names: readonly Name[]
): Pick<From, Name> {
  return Object.fromEntries(names.map((name) => [name, from[name]])) as Pick<From, Name>;
}
