/*
 * Assembles the controller for a mechanical keyboard from separately built parts that share one
 * context. The runtime, the model and the parts object are created first, and each factory
 * receives them through that context. The parts can thus call each other through `context.parts`,
 * whichever was built first. The profile driver is built last and is reachable only on the
 * returned controller.
 */
import type { MechanicalController } from "../studio/core/controllers";
import { createAccentLight } from "./mechanical-keyboard/accent-light";
import { createKeyActions } from "./mechanical-keyboard/actions";
import { createKeyboardCanvas } from "./mechanical-keyboard/canvas";
import type { MechanicalContext, MechanicalParts, MechanicalWiring } from "./mechanical-keyboard/context";
import { createEffectPreview } from "./mechanical-keyboard/effect-preview";
import { createHardwareRead } from "./mechanical-keyboard/hardware-read";
import { createKeyColors } from "./mechanical-keyboard/key-colors";
import { createLighting } from "./mechanical-keyboard/lighting";
import { createLivePreview } from "./mechanical-keyboard/live-preview";
import { createMacroEditor } from "./mechanical-keyboard/macros";
import { mechanicalModel } from "./mechanical-keyboard/model";
import { createProfileDriver } from "./mechanical-keyboard/profile-driver";
import { createRemap } from "./mechanical-keyboard/remap";
import { createMechanicalRuntime } from "./mechanical-keyboard/runtime";
import { createKeySelection } from "./mechanical-keyboard/selection";
import { createMechanicalSession } from "./mechanical-keyboard/session";
import { createSettingsPanel } from "./mechanical-keyboard/settings";

/** Everything that is done with a mechanical keyboard, whatever its family. */
export function createMechanicalKeyboardController(page: MechanicalWiring): MechanicalController {
  const runtime = createMechanicalRuntime();
  // Still empty while the factories run, so a factory may keep a reference to this object but must
  // not call a part or destructure one from it until later.
  const parts = {} as MechanicalParts;
  const context: MechanicalContext = { ...page, model: mechanicalModel(page.state, runtime), runtime, parts };
  // Fills the object that the context already holds. Assigning a new object instead would leave
  // every factory with the empty one.
  Object.assign(parts, {
    ...createMechanicalSession(context),
    ...createHardwareRead(context),
    ...createSettingsPanel(context),
    ...createKeyActions(context),
    ...createKeyboardCanvas(context),
    ...createKeySelection(context),
    ...createRemap(context),
    ...createMacroEditor(context),
    ...createLighting(context),
    ...createLivePreview(context),
    ...createAccentLight(context),
    ...createKeyColors(context),
    ...createEffectPreview(context),
  } satisfies MechanicalParts);
  // The freeze covers this copy of the parts, not `parts` itself.
  return Object.freeze({
    ...parts,
    profileDriver: createProfileDriver(context),
    syncLightingPreview() {
      parts.syncRSeriesLightingPreview();
      parts.scheduleLivePreview();
    },
  } satisfies MechanicalController);
}
