/**
 * Prepares fields of a record to be replaced for a while. Returns a function that restores them. Until then,
 * maps, sets and lists are copies, so that changes inside them are undone too.
 */
export function keepFields<Of extends object, Name extends keyof Of>(
  record: Of,
  ...names: Name[]
): () => void {
  const kept = names.map((name) => [name, record[name]] as const);
  for (const [name, value] of kept) record[name] = copyOfCollection(value);
  return () => {
    for (const [name, value] of kept) record[name] = value;
  };
}

function copyOfCollection<Value>(value: Value): Value;
function copyOfCollection(value: unknown): unknown {
  if (value instanceof Map) return new Map(value);
  if (value instanceof Set) return new Set(value);
  return Array.isArray(value) ? [...value] : value;
}
