/** Stores plain data by name. Where possible, it is kept when the page closes. */
export interface Store {
  read(name: string): unknown;
  write(name: string, value: unknown): void;
  clear(): void;
}

/** The place for the texts: the page's local storage or a map. */
interface Texts {
  get(name: string): string | null | undefined;
  set(name: string, text: string): void;
  delete(name: string): void;
  names(): string[];
}

export function memoryStore(): Store {
  const map = new Map<string, string>();
  return createStore({
    get: (name) => map.get(name),
    set: (name, text) => void map.set(name, text),
    delete: (name) => void map.delete(name),
    names: () => [...map.keys()],
  });
}

/**
 * Returns a store in the page's local storage, if it is available and has space. Its names begin with
 * `prefix`.
 */
export function localStore(prefix = "simulator:"): Store {
  let storage: Storage;
  try {
    storage = localStorage;
  } catch {
    return memoryStore(); // the browser is set to store nothing
  }
  return createStore({
    get: (name) => storage.getItem(prefix + name),
    set: (name, text) => {
      try {
        storage.setItem(prefix + name, text);
      } catch (error) {
        storage.removeItem(prefix + name);
        console.warn(
          "The simulated devices couldn't be saved. A reload will undo their latest changes.",
          error,
        );
      }
    },
    delete: (name) => storage.removeItem(prefix + name),
    names: () =>
      Object.keys(storage)
        .filter((key) => key.startsWith(prefix))
        .map((key) => key.slice(prefix.length)),
  });
}

function createStore(texts: Texts): Store {
  return {
    read(name) {
      const text = texts.get(name);
      return text ? JSON.parse(text, revive) : undefined;
    },
    write(name, value) {
      texts.set(name, JSON.stringify(value, replace));
    },
    clear() {
      for (const name of texts.names()) texts.delete(name);
    },
  };
}

function replace(_key: string, value: unknown): unknown {
  if (value instanceof Uint8Array) {
    return { bytes: btoa(Array.from(value, (byte) => String.fromCharCode(byte)).join("")) };
  }
  if (value instanceof Map || value instanceof Set || ArrayBuffer.isView(value)) {
    throw new TypeError("Only plain data and Uint8Arrays can be stored.");
  }
  return value;
}

function revive(_key: string, value: unknown): unknown {
  if (value === null || typeof value !== "object" || !("bytes" in value)) return value;
  return typeof value.bytes === "string" && Object.keys(value).length === 1
    ? Uint8Array.from(atob(value.bytes), (character) => character.charCodeAt(0))
    : value;
}
