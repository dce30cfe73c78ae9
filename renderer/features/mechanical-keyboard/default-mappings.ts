import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalContext } from "./context";

const MAC_BASE = 1;

export function sameEntry(one: MechanicalKeyEntry | undefined, other: MechanicalKeyEntry): boolean {
  return one?.index === other.index && sameAction(one, other);
}

export function sameAction(one: MechanicalKeyEntry, other: MechanicalKeyEntry): boolean {
  return (["type", "code1", "code2", "code3"] as const).every((part) => one[part] === other[part]);
}

/**
 * Returns the action that a key gets when it is reset, or null if it is unknown. The model defines the actions of the
 * base layer. Those of other layers come from the keyboard.
 */
export function defaultEntry(
  { model, runtime, parts }: Pick<MechanicalContext, "model" | "runtime" | "parts">,
  key: LayoutKey,
  layer: number,
): MechanicalKeyEntry | null {
  const factory = parts.factoryEntry(key);
  if (layer === 0) return factory;
  if (!runtime.factoryKeyMaps) return null;
  const [base, ...others] = runtime.factoryKeyMaps;
  const found = others[layer - 1]?.get(key.index);
  if (!found) return model.layers().some((shown) => shown.layer === layer) ? factory : null;
  // If the key was remapped before this browser first read the keyboard, both base layers have the new action.
  const onBase = base?.get(key.index);
  const isRemapped = onBase && !sameEntry(onBase, factory) && sameEntry(onBase, found);
  return model.firmware().layers.paired && layer === MAC_BASE && isRemapped ? factory : { ...found };
}
