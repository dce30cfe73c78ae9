export interface Shortcut {
  readonly label: string;
  readonly active?: boolean;
  readonly disabled?: boolean;
  readonly run: () => unknown;
  /** Asked before it runs. A second click says yes. */
  readonly question?: string;
  /** The button itself tells how the action goes: it gives whether it succeeded, and draws nothing here. */
  readonly feedback?: boolean;
}

/** One-click settings of the open section. */
export interface ShortcutStrip {
  readonly title: string;
  readonly label: string;
  readonly shortcuts: readonly Shortcut[];
}
