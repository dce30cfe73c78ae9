/** A colour between two, both written #rrggbb. */
export function blended(from: string, to: string, share: number): string {
  // A share below 0 gives `from`, and one above 1 gives `to`.
  const amount = Math.min(1, Math.max(0, share));
  const channels = [1, 3, 5].map((start) => {
    const [low, high] = [from, to].map((colour) => Number.parseInt(colour.slice(start, start + 2), 16)) as [
      number,
      number,
    ];
    // Halfway from 00 to ff is 127.5, which rounds to 128 and becomes 80.
    return Math.round(low + (high - low) * amount)
      .toString(16)
      .padStart(2, "0");
  });
  return `#${channels.join("")}`;
}
