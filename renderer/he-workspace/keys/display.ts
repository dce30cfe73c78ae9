import type { StudioState } from "../../core/state";
import type { MappedKey } from "../../core/state/keys";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { modelSupports } from "../../registry";
import type { LayoutKey } from "../../registry/key-records";
import { remapKeyByCode } from "./library";
import { isFixedFnIndex, isKeymapTargetKey } from "./roles";

/** An action as a cap shows it. It may come from the layout, the library, a controller or the keyboard. */
export type ShownKey = Partial<MappedKey>;

type FactoryState = Pick<StudioState, "layoutName" | "layer" | "fixedGroups">;

/** Actions of the number row on the Fn layer of boards whose Fn layer is fixed. */
export const DT61_FN_LAYER_DEFAULTS: Readonly<Record<string, string>> = {
  Digit1: "F1",
  Digit2: "F2",
  Digit3: "F3",
  Digit4: "F4",
  Digit5: "F5",
  Digit6: "F6",
  Digit7: "F7",
  Digit8: "F8",
  Digit9: "F9",
  Digit0: "F10",
  Minus: "F11",
  Equal: "F12",
};

/** Returns whether the firmware keeps an Fn key on the Fn layer and fills the layer with its own defaults. */
export function hasFixedFnLayer(modelKey: string): boolean {
  return modelSupports(modelKey, "fixedFnLayer");
}

/** Returns the action that a key has while nothing is mapped to it. */
export function factoryKeyForLayer(
  state: FactoryState,
  layoutKey: LayoutKey,
  layer: KeyLayer = state.layer,
): ShownKey {
  const code = DT61_FN_LAYER_DEFAULTS[layoutKey.code];
  if (layer !== "fn" || !code || !hasFixedFnLayer(state.layoutName)) return layoutKey;
  return remapKeyByCode(state, code) ?? layoutKey;
}

function fnDisplayKeyForLayoutKey(layoutKey: LayoutKey): LayoutKey {
  return { ...layoutKey, name: "Fn", code: "KeyFn", hidCode: layoutKey.hidCode || "0x00" };
}

/** Returns the action that a key has on the current layer. */
export function getDisplayKey(
  state: FactoryState & Pick<StudioState, "fixedFnIndexes" | "keyMaps">,
  layoutKey: LayoutKey,
): ShownKey {
  if (isFixedFnIndex(state, layoutKey.index)) return fnDisplayKeyForLayoutKey(layoutKey);
  if (!isKeymapTargetKey(state, layoutKey)) return layoutKey;
  return state.keyMaps[state.layer].get(layoutKey.index) ?? factoryKeyForLayer(state, layoutKey);
}
