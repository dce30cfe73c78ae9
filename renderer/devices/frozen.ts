/** The record with everything inside it made unchangeable. */
export function frozen<T extends object>(record: T): T {
  for (const value of Object.values(record)) {
    if (typeof value === "object" && value !== null) frozen(value);
  }
  return Object.freeze(record);
}
