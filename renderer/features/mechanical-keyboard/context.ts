import type { wireMechanicalKeyboard } from "../../studio/wiring/mechanical-keyboard";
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
export type MechanicalWiring = ReturnType<typeof wireMechanicalKeyboard>;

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
