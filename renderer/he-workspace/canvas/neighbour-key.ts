import type { LayoutKey } from "../../registry/key-records";

type Place = Pick<LayoutKey, "x" | "y" | "width" | "height">;

const DIRECTIONS: Readonly<Record<string, { x: number; y: number }>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};
/** Keys whose centers are closer than this are in one row. */
const ROW = 20;

/** Returns the key that an arrow key leads to, or null at the edge of the keyboard and for other keys. */
export function neighbourKey<Key extends Place>(keys: readonly Key[], from: Key, arrow: string): Key | null {
  const direction = DIRECTIONS[arrow];
  if (!direction) return null;
  let nearest: { key: Key; distance: number } | null = null;
  for (const key of keys) {
    const x = middle(key.x, key.width) - middle(from.x, from.width);
    const y = middle(key.y, key.height) - middle(from.y, from.height);
    const ahead = x * direction.x + y * direction.y;
    const aside = Math.abs(direction.x ? y : x);
    if (direction.x ? ahead <= 0 || aside > ROW : ahead < ROW) continue;
    // Prefer the next row to the nearer column.
    const distance = direction.x ? ahead : Math.round(ahead / ROW) * 1000 + aside;
    if (!nearest || distance < nearest.distance) nearest = { key, distance };
  }
  return nearest?.key ?? null;
}

function middle(start: number, length: number): number {
  return start + length / 2;
}
