import type { StudioState } from "../../core/state";
import type { LayoutKey } from "../../registry/key-records";
import { layoutKeyByIndex } from "./layout";

/** A key that may be selected, remapped or lit. A missing key can't be any of these. */
type Key = Pick<LayoutKey, "index" | "code"> | null | undefined;
type FnState = Pick<StudioState, "fixedFnIndexes">;
type SelectionState = Pick<StudioState, "layout" | "selected" | "activeTab" | "fixedFnIndexes">;

export function isRotaryKnobKey(key: Key): boolean {
  return key?.code === "RotaryKnob";
}

/** Returns whether the firmware reserves this position as Fn. */
export function isFixedFnIndex({ fixedFnIndexes }: FnState, index: number): boolean {
  return fixedFnIndexes.has(index);
}

function isFnKey(state: FnState, key: Key): boolean {
  return Boolean(key) && (key?.code === "KeyFn" || isFixedFnIndex(state, key?.index ?? -1));
}

export function isKeymapTargetKey(state: FnState, key: Key): boolean {
  return Boolean(key) && !isRotaryKnobKey(key) && !isFnKey(state, key);
}

export function isLightingTargetKey(key: Key): boolean {
  return Boolean(key) && !isRotaryKnobKey(key);
}

export function isSelectionTargetKey(state: FnState & Pick<StudioState, "activeTab">, key: Key): boolean {
  return state.activeTab === "lighting" ? isLightingTargetKey(key) : isKeymapTargetKey(state, key);
}

/**
 * Returns whether the position can be remapped. Positions without a key in the layout count, since the keyboard may
 * have settings there.
 */
export function isKeymapTargetIndex(state: FnState & Pick<StudioState, "layout">, index: number): boolean {
  const key = layoutKeyByIndex(state, index);
  return !key || isKeymapTargetKey(state, key);
}

/** Returns the selected keys in layout order. */
export function getSelectedKeys(state: SelectionState): LayoutKey[] {
  return (state.layout?.keys ?? []).filter(
    (key) => state.selected.has(key.index) && isSelectionTargetKey(state, key),
  );
}

export function selectedPrimaryKey(state: SelectionState): LayoutKey | null {
  return getSelectedKeys(state)[0] ?? null;
}

export function keymapTargetKeys(state: SelectionState, keys = getSelectedKeys(state)): LayoutKey[] {
  return keys.filter((key) => isKeymapTargetKey(state, key));
}

/** Returns every key of the layout that can be remapped and tuned. */
export function layoutTargetKeys(state: FnState & Pick<StudioState, "layout">): LayoutKey[] {
  return (state.layout?.keys ?? []).filter((key) => isKeymapTargetKey(state, key));
}

/** Returns the selected keys that can be lit. Keys that were selected in another section don't count. */
export function lightingTargetKeys(state: SelectionState, keys = getSelectedKeys(state)): LayoutKey[] {
  return keys.filter(isLightingTargetKey);
}

export function keymapUnavailableMessage(state: FnState, key: Key): string {
  if (isRotaryKnobKey(key)) return "Rotary knob actions are not exposed by this SDK.";
  if (isFnKey(state, key)) return "Fn is firmware-fixed on this layout.";
  return "This layout item is not remappable.";
}
