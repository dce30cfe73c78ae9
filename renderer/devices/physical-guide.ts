/** What a keyboard is set up with on itself, by Fn and another key: shown, since the studio can neither read nor change it. */
export interface PhysicalGuide {
  /** The model's manual. */
  readonly sourceUrl: string;
  readonly groups: readonly GuideGroup[];
  /** Lettered status lights. */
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
  /** To be pressed together. */
  readonly keys: readonly string[];
  readonly label: string;
  readonly note?: string;
}

type Shortcut = readonly [key: string, label: string, note?: string];

/** A group of shortcuts, each Fn with one more key. */
export function fnShortcuts(title: string, shortcuts: readonly Shortcut[]): GuideGroup {
  const items = shortcuts.map(([key, label, note]) => ({ keys: ["Fn", key], label, ...(note && { note }) }));
  return { title, items };
}

export function guideKey(model: string | null | undefined): string {
  return String(model ?? "")
    .trim()
    .toUpperCase();
}
