import type { DeviceLibraryState } from "../core/state/device-library";

export interface OpenHubOptions {
  historyMode?: "push" | "replace" | "none";
  promptAuth?: boolean;
}

/** The device library: a card for each finish of each product. */
export interface DeviceHub {
  /** To be called after anything that can change a card. */
  renderDeviceHub(): void;
  /** False when the library may not be shown; the person is then at the gate. */
  openDeviceHub(category?: DeviceLibraryState["category"], options?: OpenHubOptions): Promise<boolean>;
  deviceHubIsAccessible(): boolean;
  /** The list is on screen and nothing is about to replace it. */
  deviceListIsOpen(): boolean;
  setDeviceCategory(category: string): void;
  /** The gate's Connect button. */
  connectFromLanding(): Promise<boolean>;

  deviceCardIsCurrent(card: HTMLElement): boolean;
  /** Cards of devices that are being connected without a click. */
  connectingDeviceCards(): HTMLElement[];
  connectedKeyboardModelMatches(family: string, modelKey: string): boolean;
  connectedKeyboardMatches(family: string, modelKey: string, skin?: string): boolean;
  connectedDeviceDisplayName(): string;
}
