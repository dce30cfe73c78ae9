/**
 * Returns the layers to write. The board has each layer twice, for Windows and for macOS: 0 with 1, and 2
 * with 3.
 */
export function vo61ViaWriteLayers(layer: number): number[] {
  const windows = layer - (layer % 2);
  return [windows, windows + 1];
}
