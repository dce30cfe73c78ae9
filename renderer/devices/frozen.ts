/** Freezes a record with everything inside it, and returns it. */
export function frozen<T extends object>(record: T): T {
  for (const value of Object.values(record)) {
    if (typeof value === "object" && value !== null) frozen(value);
  }
  return Object.freeze(record);
}
