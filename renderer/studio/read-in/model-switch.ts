export interface ModelSwitch {
  /** Goes over to another keyboard model. Fails, with nothing changed, when its SDK or layout is missing. */
  setLayout(modelKey: string): Promise<void>;
}
