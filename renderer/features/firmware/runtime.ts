import type { StudioState } from "../../studio/core/state";
import type {
  FirmwareSession,
  FirmwareStage,
  FirmwareUpdateState,
  NewFirmwareSession,
} from "../../studio/core/state/firmware";
import type { FirmwareContext } from "./context";

export interface FirmwareRuntime {
  setFirmwareRuntime(patch?: Partial<FirmwareUpdateState>): void;
  firmwareUpdateBusy(): boolean;
  /** Without one: the session of this page. */
  firmwareSessionIsActive(session?: FirmwareSession | null): boolean;
  firmwareStageNeedsBootloader(stage: FirmwareStage): boolean;
  firmwareStageNeedsApp(stage: FirmwareStage): boolean;
  activeFirmwareAppDevice(): HIDDevice | null;
  firmwareAppModel(data?: StudioState["deviceData"]): string;
  installedFirmwareVersion(data?: StudioState["deviceData"]): string;
  firmwareDelay(milliseconds: number): Promise<void>;
  savedFirmwareSession(): Promise<FirmwareSession | null>;
  persistFirmwareSession(session: NewFirmwareSession): Promise<FirmwareSession>;
  updateFirmwareSession(patch: Partial<FirmwareSession>): Promise<FirmwareSession>;
  clearFirmwareSession(): Promise<void>;
  acquireFirmwareWakeLock(): Promise<void>;
  releaseFirmwareWakeLock(): Promise<void>;
  clearFirmwareReconnectTimer(): void;
  closeFirmwareOverlay(): void;
}

export function createFirmwareRuntime(_context: FirmwareContext): FirmwareRuntime {
  throw new Error("Not written yet.");
}
