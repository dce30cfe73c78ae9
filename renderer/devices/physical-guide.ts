/**
 * Shortcuts with Fn that change settings on the keyboard itself. Studio only shows them, because it can
 * neither read nor change these settings.
 */
export interface PhysicalGuide {
  /** Address of the model's manual. */
  readonly sourceUrl: string;
  readonly groups: readonly GuideGroup[];
  /** Status lights with letters. */
  readonly indicators: readonly { readonly name: string; readonly meaning: string }[];
  readonly batteryIndicators: readonly {
    readonly color: "red" | "blue" | "green";
    readonly meaning: string;
  }[];
}

export interface GuideGroup {
  readonly title: string;
  readonly items: readonly GuideItem[];
}

export interface GuideItem {
  /** Keys that are pressed together. */
  readonly keys: readonly string[];
  readonly label: string;
  readonly note?: string;
}

type Shortcut = readonly [key: string, label: string, note?: string];

/** Returns a group of shortcuts, each with Fn and another key. */
export function fnShortcuts(title: string, shortcuts: readonly Shortcut[]): GuideGroup {
  const items = shortcuts.map(([key, label, note]) => ({ keys: ["Fn", key], label, ...(note && { note }) }));
  return { title, items };
}

export function guideKey(model: string | null | undefined): string {
  return String(model ?? "")
    .trim()
    .toUpperCase();
}
