import { pause } from "../devices/hid/pause";
import { createDatabase } from "./database";

/**
 * The page's storage for what must survive a crash, a power cut or a shutdown. Browsers write `localStorage` to the disk
 * late, after a few changes only once a minute. So a database gets each change at once, and the next start repeats those
 * that were lost.
 */
export const lastingStorage: Pick<Storage, "getItem" | "setItem" | "removeItem"> = Object.freeze({
  getItem: (key: string) => localStorage.getItem(key),
  setItem: change,
  removeItem: (key: string) => change(key, null),
});

interface Change {
  readonly key: string;
  /** Null if the text was removed. */
  readonly text: string | null;
  /** Number of this change. */
  readonly count: number;
}

const transact = createDatabase({
  name: "ov-he-studio-changes",
  records: "latest",
  keyPath: "key",
  purpose: "Latest changes",
});
/** Studio starts without a database that never answers. Just after the computer has started, one may take seconds. */
const PATIENCE_MS = 10_000;
/** The number of the last change. If changes are lost, `localStorage` has an older number too. */
const COUNT_KEY = "ov-he-studio-change-count";

/** Repeats the changes that `localStorage` has lost. Call this before anything reads them. Never throws. */
export async function restoreLostChanges(): Promise<void> {
  try {
    const answer = transact<Change[]>("readonly", (latest) => latest.getAll());
    const changes = await Promise.race([answer, pause(PATIENCE_MS).then((): Change[] => [])]);
    const kept = changeCount();
    for (const { key, text, count } of changes) {
      if (count > kept) write(key, text);
    }
    const last = Math.max(kept, ...changes.map(({ count }) => count));
    if (last > kept) write(COUNT_KEY, String(last));
  } catch {
    // Without the database, Studio starts with what `localStorage` has.
  }
}

function change(key: string, text: string | null): void {
  write(key, text);
  const count = changeCount() + 1;
  write(COUNT_KEY, String(count));
  transact("readwrite", (latest) => latest.put({ key, text, count } satisfies Change)).catch(() => {
    // `localStorage` has the change, and almost always keeps it.
  });
}

function write(key: string, text: string | null): void {
  if (text === null) localStorage.removeItem(key);
  else localStorage.setItem(key, text);
}

function changeCount(): number {
  return Number(localStorage.getItem(COUNT_KEY));
}
