/** Rings in the corner of the window where the browser opens its device chooser. */
export interface ChooserBeacons {
  showGamepadHidChooserBeacon(): void;
  settleGamepadHidChooserBeacon(): void;
  showFirmwareHidChooserBeacon(): void;
  settleFirmwareHidChooserBeacon(): void;
}
