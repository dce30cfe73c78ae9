export type GatePhase = "idle" | "connecting" | "connected" | "error";

export interface Gate {
  /** `pulseChooser` while the person picks a device: a ripple shows where the browser's chooser opened. */
  setGateState(phase: GatePhase, message: string, pulseChooser?: boolean): void;
  /** The welcome page, over a closed studio. */
  showConnectGate(message?: string): void;
  /** Fades from the gate to the studio. */
  enterStudio(message?: string): void;
}
