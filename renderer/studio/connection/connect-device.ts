export interface Connection {
  /**
   * The one way to a device: through the browser's chooser, or without it (`auto`) to one that was approved
   * before. `physicalLayout` is the 61-size board that the person named by opening its card; `requestedModel`
   * accepts that model only. Never fails: what went wrong stands on the gate and in the log.
   */
  connectDevice(
    auto?: boolean,
    preferredDevice?: HIDDevice | null,
    physicalLayout?: string,
    requestedModel?: string,
  ): Promise<boolean>;
  /** How many connections are being made, from the chooser to the read keyboard. */
  keyboardConnectionsInFlight(): number;
}
