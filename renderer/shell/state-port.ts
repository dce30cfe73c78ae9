/**
 * A live view of some fields of a record. It always has their current values and gives no access to other
 * fields.
 */
export type StatePort<State extends object, Key extends keyof State> = Pick<State, Key>;

export function createStatePort<State extends object, const Key extends keyof State & string>(
  source: State,
  keys: readonly Key[],
): StatePort<State, Key> {
  const port = {};
  // Defining the same key twice throws, which reveals duplicates in the list.
  for (const key of keys) {
    Object.defineProperty(port, key, {
      enumerable: true,
      get: () => source[key],
      set: (value: State[Key]) => {
        source[key] = value;
      },
    });
  }
  return Object.seal(port) as StatePort<State, Key>;
}
