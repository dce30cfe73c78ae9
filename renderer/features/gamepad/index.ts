/*
 * Builds controller mode from its parts and returns them as one frozen object. The parts are
 * created in the order of their dependencies: the device and the presets first, then those that
 * receive them, and the mode switch last, because it calls methods of all the others.
 */
import type { GamepadController } from "../../core/controllers";
import type { GamepadContext } from "./context";
import { bindGamepad } from "./controls";
import { createDeviceMode } from "./device-mode";
import { gamepadGlyphMarkup } from "./glyphs";
import { createMappings } from "./mappings";
import { createModeSwitch } from "./mode-switch";
import { createOverlay } from "./overlay";
import { createGamepadPanel } from "./panel";
import { createPresets } from "./presets";
import { createTransitions } from "./transition";

/** Creates controller mode: the keyboard's USB modes, and the controls that its keys play. */
export function createGamepadController(context: GamepadContext) {
  const device = createDeviceMode(context);
  const presets = createPresets(context);
  const panel = createGamepadPanel(context, device, presets);
  const overlay = createOverlay(context, device);
  // The panel must exist by now, because the mappings and the transitions receive its render
  // function.
  const mappings = createMappings(context, device, presets, panel.renderGamepadSurface);
  const transitions = createTransitions(context, device, overlay, panel.renderGamepadSurface);
  const parts = { ...device, ...presets, ...panel, ...overlay, ...mappings, ...transitions };
  const gamepad = Object.freeze({
    ...parts,
    ...createModeSwitch(context, parts),
    gamepadGlyphMarkup,
  } satisfies GamepadController);
  // Binding comes last, because the handlers call methods of the finished object.
  bindGamepad(context, gamepad);
  return gamepad;
}
