import type { SuspendOptions } from "../core/controllers";
import type { DeviceLibraryState } from "../core/state/device-library";

export type Surface = DeviceLibraryState["view"];

export interface Surfaces {
  setDeviceSurface(view: Surface): void;
  /** The 3D view draws only while it can be seen. */
  syncKeyboardViewerSuspension(options?: SuspendOptions): void;
}
