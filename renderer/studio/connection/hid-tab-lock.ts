/** Whoever has a device open or expects one to come. */
export type HidUser = "keyboard" | "mouse" | "headset" | "firmware";

/** Only one studio page at a time talks to devices. */
export interface HidTabLock {
  /** False when another studio page owns the devices. */
  acquireHidTabLock(user: HidUser): Promise<boolean>;
  /** This user is done; the last one gives the devices free. Whether that happened. */
  releaseHidTabLock(user: HidUser): boolean;
  anyStudioDeviceConnected(): boolean;
}
