import type { Studio } from "../../studio/core/page";
import { createDeviceTurns, type DeviceTurns } from "./device-turns";
import { createFnRepairs, type FnRepairs } from "./fn-repairs";
import { createKeyMap, type KeyMap } from "./key-map";
import { createKeyWrites, type KeyWrites } from "./key-writes";

export interface Keymap extends DeviceTurns, KeyMap, KeyWrites, FnRepairs {}

/** What the keys do: as the keyboard holds it, and as a person changes it. */
export function createKeymap(studio: Studio): Keymap {
  return {
    ...createDeviceTurns(studio),
    ...createKeyMap(studio),
    ...createKeyWrites(studio),
    ...createFnRepairs(studio),
  };
}
