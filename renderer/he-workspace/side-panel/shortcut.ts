export interface Shortcut {
  readonly label: string;
  readonly active?: boolean;
  readonly disabled?: boolean;
  readonly run: () => unknown;
  /** Question to ask first. A second click confirms it. */
  readonly question?: string;
  /**
   * True if the button itself shows progress and result. `run` then returns whether it succeeded, and doesn't redraw
   * the strip.
   */
  readonly feedback?: boolean;
}

/** Shortcuts for the open section's settings. */
export interface ShortcutStrip {
  readonly title: string;
  readonly label: string;
  readonly shortcuts: readonly Shortcut[];
}
