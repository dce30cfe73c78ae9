/**
 * Returns a value as it arrives on the other side of Electron's context bridge. Data is copied. Functions can
 * be called, and their arguments and results are copied too. Errors keep only their message.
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
