import type { MechanicalController } from "../../core/controllers";
import type { StudioDom } from "../../core/dom";
import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { KeyScreenBounds } from "../../core/state/view";
import type { AccentLight } from "./accent-light";
import type { KeyActions } from "./actions";
import type { KeyboardCanvas } from "./canvas";
import type { EffectPreview } from "./effect-preview";
import type { HardwareRead } from "./hardware-read";
import type { KeyColors } from "./key-colors";
import type { Lighting } from "./lighting";
import type { LivePreview } from "./live-preview";
import type { MacroEditor } from "./macros";
import type { MechanicalModel } from "./model";
import type { Remap } from "./remap";
import type { MechanicalRuntime } from "./runtime";
import type { KeySelection } from "./selection";
import type { MechanicalSession } from "./session";
import type { SettingsPanel } from "./settings";

/** The parts of the page that mechanical keyboards use. */
export interface MechanicalWiring {
  readonly dom: StudioDom;
  readonly state: Pick<StudioState, "activeTab" | "layout" | "layoutName" | "profileBusy" | "riloSkin">;
  readonly ports: MechanicalPorts;
}

interface MechanicalPorts {
  log(message: string, detail?: string): void;
  isPageOpen(): boolean;
  /** Returns the view on screen. It is flat if 3D is unavailable, whatever the user has chosen. */
  viewOnScreen(): "2d" | "3d";
  /** Call this after filling or setting a list. */
  selectChanged(select: HTMLSelectElement): void;
  readonly ranges: PageFunctions["ranges"];
  factoryReset(): Promise<unknown> | undefined;
  saveActiveProfile(): void;
  setSkin(skin: string): void;

  // For the keyboard's 3D view
  onLightingChange(preview: ReturnType<MechanicalController["lightingPreview"]>): void;
  onSelectionChange(selected: Iterable<number>): void;
  onKeyLegendsChange(): void;
  getKeyScreenBounds(indices: Iterable<number>): ReadonlyMap<number, KeyScreenBounds> | undefined;

  /** Disables the control while the task runs. Returns false if it failed, after showing the user why. */
  runAction<Result>(
    control: { disabled: boolean } | null,
    task: () => Result | Promise<Result>,
  ): Promise<Result | false>;
}

/** Everything that the files of this folder share. */
export interface MechanicalContext extends MechanicalWiring {
  /** Capabilities of the keyboard on screen. */
  readonly model: MechanicalModel;
  readonly runtime: MechanicalRuntime;
  /** Functions of all files. They call each other through this record. */
  readonly parts: MechanicalParts;
}

export interface MechanicalParts
  extends MechanicalSession,
    HardwareRead,
    SettingsPanel,
    KeyActions,
    KeyboardCanvas,
    KeySelection,
    Remap,
    MacroEditor,
    Lighting,
    LivePreview,
    AccentLight,
    KeyColors,
    EffectPreview {}
