import { lastingStorage } from "../../../core/lasting-storage";

type Place = Pick<Storage, "getItem" | "setItem" | "removeItem">;

export interface SessionStorage extends Place {
  /** Removes everything that was stored. */
  forget(): void;
}

const inMemory = (values = new Map<string, string>()): Place => ({
  getItem: (key) => values.get(key) ?? null,
  setItem: (key, value) => void values.set(key, value),
  removeItem: (key) => void values.delete(key),
});

/**
 * Stores the session for the account client. If the page's storage is full or refused, the session lasts
 * until the window is closed, or at least until the next reload.
 */
export function createSessionStorage(): SessionStorage {
  const memory = inMemory();
  const places = [() => lastingStorage, () => sessionStorage, () => memory];
  const keys = new Set<string>();

  function attempt<Result>(place: () => Place, task: (place: Place) => Result): Result | null {
    try {
      return task(place());
    } catch {
      return null;
    }
  }

  function removeItem(key: string): void {
    for (const place of places) attempt(place, (storage) => storage.removeItem(key));
  }

  return {
    getItem(key) {
      keys.add(key);
      for (const place of places) {
        const value = attempt(place, (storage) => storage.getItem(key));
        if (value !== null) return value;
      }
      return null;
    },

    setItem(key, value) {
      keys.add(key);
      const write = (storage: Place) => {
        storage.setItem(key, value);
        return true;
      };
      // Write first, so that other windows never find the session missing.
      const written = places.find((place) => attempt(place, write));
      for (const place of places) if (place !== written) attempt(place, (storage) => storage.removeItem(key));
    },

    removeItem,

    forget() {
      for (const key of keys) removeItem(key);
    },
  };
}
