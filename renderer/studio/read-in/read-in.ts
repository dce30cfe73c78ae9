/** Settings that are read together and of which a keyboard may lack some. */
export type SettingsGroup =
  | "keyMap"
  | "fnKeyMap"
  | "triggers"
  | "lighting"
  | "keyColors"
  | "pollRate"
  | "deadband"
  | "socd"
  | "gameLock"
  | "switches"
  | "macros"
  | "advancedKeys";

export interface ReadIn {
  /** Reads all that the open Hall-effect keyboard holds. False when it can't be talked to, or left meanwhile. */
  hydrateFromDevice(): Promise<boolean>;
  /** What the last read-in brought. Groups that the keyboard doesn't have are in neither set. */
  readonly readGroups: {
    readonly read: ReadonlySet<SettingsGroup>;
    readonly failed: ReadonlySet<SettingsGroup>;
  };
  /**
   * From the start of a read-in until its keyboard and its profile agree, the page holds a mixture of both:
   * nothing may be saved to a profile then.
   */
  settingsAreMixed(): boolean;
  whileSettingsAreMixed<Result>(task: () => Promise<Result>): Promise<Result>;
}
