import type { DeviceLibraryState } from "../core/state/device-library";

export interface FamilySwitch {
  /** False when another switch is running; then `onSwap` isn't called. */
  transitionDeviceFamily(family: DeviceLibraryState["family"], onSwap?: () => void): Promise<boolean>;
}
