/** The set points of a key, in steps of the keyboard's travel unit. */
export interface TriggerThresholds {
  /** Full travel */
  readonly max: number;
  readonly actuation: number;
  /** Where Rapid Trigger releases a key that rises from the actuation point. */
  readonly releasePoint: number;
  /** Style values: parts of the full travel. */
  readonly actuationPct: string;
  readonly releasePct: string;
}

/**
 * Options of a key gesture or click. `anchorIndex` is the key from which the next range or palette starts.
 */
export interface SelectionOptions {
  anchorIndex?: number | null;
  /** True while the pointer is down. Marks change, but nothing is redrawn. */
  preview?: boolean;
}
