export interface MouseWorkspace {
  openTormakMouseWorkspace(modelKey?: string, skin?: string): Promise<boolean>;
  /** Opens what the person picked in the chooser. */
  connectSelectedTormakMouse(device: HIDDevice, modelKey?: string): Promise<boolean>;
  /** A mouse that moves over the window is awake: one that slept through its connection is asked again. */
  retrySleepingMouse(): void;
  /** The mouse fell asleep at a connection that nobody asked for, so waking it must not open its page. */
  forgetSleepingMousePage(): void;
}
