import type { Studio } from "../../studio/core/page";
import { createDeviceTurns, type DeviceTurns } from "./device-turns";
import { createFnRepairs, type FnRepairs } from "./fn-repairs";
import { createKeyMap, type KeyMap } from "./key-map";
import { createKeyPanel, type KeyPanel } from "./key-panel";
import { createKeySelects, type KeySelects } from "./key-selects";
import { createKeyWrites, type KeyWrites } from "./key-writes";
import { createRemap, type Remap } from "./remap";
import { createRemapPalette, type RemapPalette } from "./remap-palette";

export interface Keymap
  extends DeviceTurns,
    KeyMap,
    KeyWrites,
    FnRepairs,
    Remap,
    RemapPalette,
    KeyPanel,
    KeySelects {}

/** What the keys do: as the keyboard holds it, and as a person changes it. */
export function createKeymap(studio: Studio): Keymap {
  return {
    ...createDeviceTurns(studio),
    ...createKeyMap(studio),
    ...createKeyWrites(studio),
    ...createFnRepairs(studio),
    ...createRemap(studio),
    ...createRemapPalette(studio),
    ...createKeyPanel(studio),
    ...createKeySelects(studio),
  };
}
