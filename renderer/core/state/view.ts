import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { OV75_RILO_LAYOUT, peripheralModel } from "../../registry";
import type { LayoutRecord } from "../../registry/key-records";
import type { DragDetails } from "../../ui/key-drag";

export interface KeyScreenBounds {
  left: number;
  right: number;
  top: number;
  bottom: number;
  centerX: number;
  centerY: number;
}

/** The text that the 3D view shows on a key. */
export interface KeyLegend {
  /** Class names, separated by spaces */
  readonly className: string;
  /** Trusted markup. Texts in it are escaped. */
  readonly html: string;
  readonly label: string;
  readonly title: string;
}

export interface KeyboardViewerOptions {
  readonly container: HTMLElement;
  readonly isAdditiveSelection: (event: MouseEvent) => boolean;
  readonly onSelectionChange: (
    indices: Set<number>,
    options: Partial<DragDetails> & { preview?: boolean },
  ) => void;
  readonly onSelectKey: (index: number, event: MouseEvent) => void;
  readonly onClearSelection: () => void;
  /** Called if this computer can't draw 3D. */
  readonly onUnavailable: () => void;
}

/** The functions that the page calls on the loaded 3D view of a keyboard. */
export interface KeyboardViewer {
  setLayout(layout: LayoutRecord): void;
  /** Shows a finish. `retry` also loads one again whose picture couldn't be loaded. */
  setSkin(skin: string, options?: { retry?: boolean }): void;
  setKeyLabels(legends: ReadonlyMap<number, KeyLegend>): void;
  setLegendsVisible(visible: boolean): void;
  setLightingState(lighting: object, keyColors?: ReadonlyMap<number, unknown>, accent?: object | null): void;
  setSelected(indices: Iterable<number>, options?: { force?: boolean }): void;
  /** Frames selected keys, for sections in which keys show their own colors. */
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

/** The keyboard that a backup belongs to. Its name and its firmware are for information only. */
export interface CleanupIdentity {
  layout?: string;
  firmwareModel?: string;
  vendorId?: number;
  productId?: number;
  productName?: string;
}

/** The part of the keyboard workspace that is on screen. */
export interface ViewState {
  /** Section of the workspace, as the id of its rail item. */
  activeTab: string;
  layer: KeyLayer;
  /** The user's choice. While 3D is unavailable, the page shows "2d". */
  keyboardView: "2d" | "3d";
  // In these names "Rilo" means any keyboard's 3D view and finish, not the finish of that name.
  riloLegendsVisible: boolean;
  /** Id of the keyboard's finish. */
  riloSkin: string;
  /** The 3D view, once a keyboard was shown in it. */
  riloViewer: KeyboardViewer | null;
  riloViewerLoadPromise: Promise<KeyboardViewer | null> | null;
  riloViewerLoadFailed: boolean;
  /** True if this computer can't draw 3D. Never saved. */
  riloViewerUnavailable: boolean;

  cleanupModeActive: boolean;
  cleanupModeBusy: boolean;
  cleanupModePhase: "idle" | "backing-up" | "locking" | "active" | "restoring" | "recovery" | "error";
  cleanupModeMessage: string;
  /** True if a saved key map still has to be written back to the keyboard. */
  cleanupModeRecoveryPending: boolean;
  /** The keyboard that the saved key map belongs to. */
  cleanupModeBackupOf: CleanupIdentity | null;
  /** True if the connected keyboard isn't that one, even if it is the same model. */
  cleanupModeIsElsewhere: boolean;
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
    cleanupModeIsElsewhere: false,
  };
}
