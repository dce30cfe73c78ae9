/*
 * Connects the game controller modes to the page: one function gathers what their controller may
 * use, the other creates it and binds its events. The keymap and layout helpers take the whole
 * state as an argument, so they are wrapped here and the feature calls them without it.
 */
import { createGamepadController } from "../../features/gamepad";
import type { GamepadContext } from "../../features/gamepad/context";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { applyLocalKeyUpdates, gamepadMappingMismatches } from "../../he-workspace/keymap/mapped-keys";
import { factoryKeyForLayer, getDisplayKey } from "../../he-workspace/keys/display";
import { layoutKeyByIndex } from "../../he-workspace/keys/layout";
import { keymapTargetKeys, layoutTargetKeys } from "../../he-workspace/keys/roles";
import { createStatePort } from "../../shell/state-port";
import type { GamepadController } from "../core/controllers";
import type { Studio } from "../core/page";
import { errorMessage, escapeHtml, setText } from "../core/texts";
import { bindGamepad } from "../events/gamepad";
import { GAMEPAD_STATE_KEYS } from "./state-keys";

/** Returns the parts of the page that the game controller modes use. */
export function wireGamepad({ state, dom, page }: Studio): GamepadContext {
  return {
    state: createStatePort(state, GAMEPAD_STATE_KEYS),
    dom,
    page,
    keys: {
      // Each wrapper passes the state on at the time of the call, so the answer follows the layout
      // and keymap of that moment rather than those at wiring.
      layoutTargetKeys: () => layoutTargetKeys(state),
      keymapTargetKeys: () => keymapTargetKeys(state),
      layoutKeyByIndex: (index) => layoutKeyByIndex(state, index),
      factoryKeyForLayer: (key, layer) => factoryKeyForLayer(state, key, layer),
      getDisplayKey: (key) => getDisplayKey(state, key),
      applyLocalKeyUpdates: (updates, layer) => applyLocalKeyUpdates(state, updates, layer),
      gamepadMappingMismatches: (source, updates, layer) =>
        gamepadMappingMismatches(state, source, updates, layer),
    },
    texts: { errorMessage, escapeHtml, setText },
    followArrows,
  };
}

/** The controller of the game controller modes, with its controls on the page at work. */
export function startGamepad(studio: Studio): GamepadController {
  const gamepad = createGamepadController(wireGamepad(studio));
  // The events need the finished controller, so binding comes after its creation.
  bindGamepad(studio, gamepad);
  return gamepad;
}
