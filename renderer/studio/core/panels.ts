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
