/** A live view of some fields of a record: always their current values, and no way to any other field. */
export type StatePort<State extends object, Key extends keyof State> = Pick<State, Key>;

export function createStatePort<State extends object, const Key extends keyof State & string>(
  source: State,
  keys: readonly Key[],
): StatePort<State, Key> {
  const port = {};
  // Defining the same key twice throws, so a careless list is found at once.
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
