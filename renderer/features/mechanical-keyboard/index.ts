/*
 * Builds the one frozen controller through which the page drives a mechanical keyboard. Each
 * factory receives the same context: the page's wiring, the shared runtime state, a model based on
 * both, and a table of parts. The methods that the factories return are merged into that table,
 * and through it the features call each other.
 */
import type { MechanicalController } from "../../core/controllers";
import { createAccentLight } from "./accent-light";
import { createKeyActions } from "./actions";
import { createKeyboardCanvas } from "./canvas";
import type { MechanicalContext, MechanicalParts, MechanicalWiring } from "./context";
import { createEffectPreview } from "./effect-preview";
import { createHardwareRead } from "./hardware-read";
import { createKeyColors } from "./key-colors";
import { createLighting } from "./lighting";
import { createLivePreview } from "./live-preview";
import { createMacroEditor } from "./macros";
import { mechanicalModel } from "./model";
import { createProfileDriver } from "./profile-driver";
import { createRemap } from "./remap";
import { createMechanicalRuntime } from "./runtime";
import { createKeySelection } from "./selection";
import { createMechanicalSession } from "./session";
import { createSettingsPanel } from "./settings";

/** Creates the controller of mechanical keyboards, for all families. */
export function createMechanicalKeyboardController(page: MechanicalWiring): MechanicalController {
  const runtime = createMechanicalRuntime();
  // Stays empty until all the factories below have returned. A factory may keep this object, but
  // must not call or destructure its methods while it is being created.
  const parts = {} as MechanicalParts;
  const context: MechanicalContext = { ...page, model: mechanicalModel(page.state, runtime), runtime, parts };
  // Fills the existing object instead of replacing it, because the context already refers to it.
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
  // From here on the parts are complete, so the profile driver is created with a filled table.
  return Object.freeze({
    ...parts,
    profileDriver: createProfileDriver(context),
    syncLightingPreview() {
      parts.syncRSeriesLightingPreview();
      parts.scheduleLivePreview();
    },
  } satisfies MechanicalController);
}
