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

/** What the page gives. */
export type MechanicalWiring = ReturnType<typeof wireMechanicalKeyboard>;

/** What the mechanical keyboards' pages are made of. */
export interface MechanicalContext extends MechanicalWiring {
  /** What the keyboard on screen can do. */
  readonly model: MechanicalModel;
  readonly runtime: MechanicalRuntime;
  /** The operations of all parts: they meet here, at call time. */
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
