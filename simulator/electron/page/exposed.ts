/**
 * What arrives on the other side of Electron's context bridge: data is copied, functions are called across with
 * their arguments and results copied the same way, and of an error only the message is left.
 */
export function exposed(value: unknown): unknown {
  if (typeof value === "function") {
    return (...args: unknown[]) => {
      try {
        return exposed(value(...args.map(exposed)));
      } catch (error) {
        throw bare(error);
      }
    };
  }
  if (value instanceof Promise) {
    return value.then(exposed, (error) => {
      throw bare(error);
    });
  }
  if (Array.isArray(value)) return value.map(exposed);
  if (value && typeof value === "object" && isPlain(value)) {
    return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, exposed(member)]));
  }
  return structuredClone(value);
}

function bare(error: unknown): Error {
  return new Error(error instanceof Error ? error.message : String(error));
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
