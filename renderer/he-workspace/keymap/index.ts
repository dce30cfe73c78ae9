/*
 * Builds the parts of the key map from one studio and merges them into a single object. The parts
 * call each other through `page.keymap`, while a few functions are passed on directly and kept out
 * of the public type.
 */
import type { Studio } from "../../core/page";
import { type CoveredActions, createCoveredActions } from "./covered-actions";
import { createDeviceTurns, type DeviceTurns } from "./device-turns";
import { createFnRepairs, type FnRepairs } from "./fn-repairs";
import { createKeyMap, type KeyMap } from "./key-map";
import { createKeyPanel, type KeyPanel } from "./key-panel";
import { createKeySelects, type KeySelects } from "./key-selects";
import { createKeyWrites, type KeyWrites } from "./key-writes";
import { createRemap, type Remap } from "./remap";
import { bindRemapBar } from "./remap-bar";
import { createRemapPalette, type RemapPalette } from "./remap-palette";
import { bindSearchBox } from "./search-box";

export interface Keymap
  extends DeviceTurns,
    Omit<KeyMap, "holdKeyUpdates">,
    KeyWrites,
    Pick<CoveredActions, "coveredAction">,
    FnRepairs,
    Omit<Remap, "clearPendingRemap">,
    RemapPalette,
    KeyPanel,
    KeySelects {}

/** Creates the key map: what the keyboard stores, and the controls that change it. */
export function createKeymap(studio: Studio): Keymap {
  // Taken out of the spread because only the remap part may hold edits.
  const { holdKeyUpdates, ...keyMap } = createKeyMap(studio);
  // Must come before the remap bar, which needs `clearPendingRemap`.
  const { clearPendingRemap, ...remap } = createRemap(studio, { holdKeyUpdates });
  // `covering` keeps `coverActions` and `uncoverActions`, which are handed only to the key writes.
  const { coveredAction, ...covering } = createCoveredActions(studio);
  bindRemapBar(studio, { clearPendingRemap });
  bindSearchBox(studio);
  return {
    ...keyMap,
    ...remap,
    ...createDeviceTurns(studio),
    coveredAction,
    ...createKeyWrites(studio, covering),
    ...createFnRepairs(studio),
    ...createRemapPalette(studio),
    ...createKeyPanel(studio),
    ...createKeySelects(studio),
  };
}
