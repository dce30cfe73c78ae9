export interface RProPreview {
  /** A workspace without a keyboard; false when the mode is off or a keyboard is connected. */
  openRProPreview(modelKey?: string, skin?: string): Promise<boolean>;
}
