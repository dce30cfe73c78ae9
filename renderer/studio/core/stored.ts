/**
 * What the page's storage holds as JSON under a key; null when there is nothing, when it is malformed, or when
 * the browser refuses storage. What is kept there is a convenience: the page works without it.
 */
export function readStored(key: string, storage?: Storage): unknown {
  try {
    return JSON.parse((storage ?? localStorage).getItem(key) ?? "null");
  } catch {
    return null;
  }
}

/** False when the storage is full or refused. */
export function writeStored(key: string, value: unknown, storage?: Storage): boolean {
  try {
    (storage ?? localStorage).setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
