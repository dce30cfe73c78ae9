export interface ConnectionStatus {
  /** Draws everything that shows whether a keyboard is connected. To be called after every change of that. */
  updateConnectionStatus(): void;
}
