import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";

/** What the keyboard's SDK answers to a read; null when the read failed. */
type Answer<Read extends keyof HeSdkManager> = HeSdkManager[Read] extends (
  ...values: never[]
) => Promise<infer Value>
  ? Value | null
  : never;

/** The set points of a key, in steps of the keyboard's travel unit. */
export interface TriggerThresholds {
  /** Full travel */
  readonly max: number;
  readonly actuation: number;
  /** Where Rapid Trigger lets go when the key rises from the actuation point. */
  readonly releasePoint: number;
  /** As style values: parts of the full travel. */
  readonly actuationPct: string;
  readonly releasePct: string;
}

/** A key gesture or a click: which keys, and the one that the next range or palette goes by. */
export interface SelectionOptions {
  anchorIndex?: number | null;
  /** While the pointer is still down: marks change, nothing is redrawn. */
  preview?: boolean;
}

/**
 * What the page asks of the keyboard workspace's screens. A screen that the page is built without leaves its
 * functions out, and whoever calls them goes on without them.
 */
export interface PanelFunctions {
  // Macros and advanced keys
  ingestMacroData(data: Answer<"initMacroValue">): void;
  renderMacroModes(): void;
  renderMacroSummary(): void;
  renderAdvancedSummary(): void;
  renderAdvancedRemapAvailability(): void;
  syncAdvancedControlsFromSelection(): void;
  /** Fills the selects of the advanced keys' forms with the key library. */
  refreshAdvancedKeySelects(): void;
}
