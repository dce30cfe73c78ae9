/**
 * Formats a number as uppercase hexadecimal, padded with zeros, so 10 becomes 0x0A.
 */
export function hexId(value: number, width = 2): string {
  return `0x${value.toString(16).toUpperCase().padStart(width, "0")}`;
}
