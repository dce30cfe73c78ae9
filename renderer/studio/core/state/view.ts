import type { KeyLayer } from "../../../devices/he-keyboard/sdk-types";
import type { CleanupIdentity } from "../../../he-workspace/cleanup/recovery";
import { OV75_RILO_LAYOUT, peripheralModel } from "../../../registry";
import type { LayoutRecord } from "../../../registry/key-records";

export interface KeyScreenBounds {
  left: number;
  right: number;
  top: number;
  bottom: number;
  centerX: number;
  centerY: number;
}

/** What the 3D view writes over a key. */
export interface KeyLegend {
  /** Separated by blanks */
  readonly className: string;
  /** Markup of the studio's own; texts in it are escaped. */
  readonly html: string;
  readonly label: string;
  readonly title: string;
}

/** What the page asks of the loaded 3D view of a keyboard. */
export interface KeyboardViewer {
  setLayout(layout: LayoutRecord): void;
  setSkin(skin: string): void;
  setKeyLabels(legends: ReadonlyMap<number, KeyLegend>): void;
  setLegendsVisible(visible: boolean): void;
  setLightingState(lighting: object, keyColors?: ReadonlyMap<number, unknown>, accent?: object | null): void;
  setSelected(indices: Iterable<number>, options?: { force?: boolean }): void;
  /** Where keys show their own colours, a selected one is framed. */
  setSelectionOutlined(outlined: boolean): void;
  setCalibrationKeys(indices: Iterable<number>): void;
  setKeyDepth(index: number, depth: number, maxTravel?: number): void;
  clearDepths(): void;
  getKeyScreenBounds(
    indices?: Iterable<number>,
    options?: { padding?: number },
  ): ReadonlyMap<number, KeyScreenBounds>;
  setVisible(visible: boolean): void;
  setSuspended?(suspended: boolean, options?: { releaseResources?: boolean }): void;
}

/** What of the keyboard workspace is on screen. */
export interface ViewState {
  /** Section of the workspace: a rail item's id. */
  activeTab: string;
  layer: KeyLayer;
  /** The person's choice; what is on screen is "2d" while 3D is unavailable. */
  keyboardView: "2d" | "3d";
  // "Rilo" in these names means every keyboard's 3D view and finish, not the finish of that name.
  riloLegendsVisible: boolean;
  /** Id of the keyboard's finish. */
  riloSkin: string;
  /** The 3D view, once a keyboard was shown in it. */
  riloViewer: KeyboardViewer | null;
  riloViewerLoadPromise: Promise<KeyboardViewer | null> | null;
  riloViewerLoadFailed: boolean;
  /** This computer can't draw 3D. Never saved. */
  riloViewerUnavailable: boolean;

  cleanupModeActive: boolean;
  cleanupModeBusy: boolean;
  cleanupModePhase: "idle" | "backing-up" | "locking" | "active" | "restoring" | "recovery" | "error";
  cleanupModeMessage: string;
  /** A saved key map still has to go back to the keyboard. */
  cleanupModeRecoveryPending: boolean;
  /** Which keyboard that is. */
  cleanupModeBackupOf: CleanupIdentity | null;
}

export function viewState(): ViewState {
  return {
    activeTab: "trigger",
    layer: "default",
    keyboardView: "3d",
    riloLegendsVisible: true,
    riloSkin: peripheralModel(OV75_RILO_LAYOUT)?.defaultSkin ?? "",
    riloViewer: null,
    riloViewerLoadPromise: null,
    riloViewerLoadFailed: false,
    riloViewerUnavailable: false,
    cleanupModeActive: false,
    cleanupModeBusy: false,
    cleanupModePhase: "idle",
    cleanupModeMessage: "",
    cleanupModeRecoveryPending: false,
    cleanupModeBackupOf: null,
  };
}
