export interface Reconnection {
  /** Connects an approved keyboard without a chooser; one attempt at a time. */
  autoConnectApprovedDevice(
    preferredDevice?: HIDDevice | null,
    physicalLayout?: string,
    requiredModel?: string,
  ): Promise<boolean>;
  /** A receiver stays plugged in while its keyboard comes and goes, so it is asked from time to time. */
  startRProReceiverReconnectMonitoring(): void;
}
