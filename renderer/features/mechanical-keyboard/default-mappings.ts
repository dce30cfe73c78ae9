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
 * What resetting a key gives it back. The base layer's actions are known with the model; of the others only what the
 * keyboard has shown. Null where nothing is known.
 */
export function defaultEntry(
  { model, runtime, parts }: Pick<MechanicalContext, "model" | "runtime" | "parts">,
  key: LayoutKey,
  layer: number,
): MechanicalKeyEntry | null {
  const factory = parts.factoryEntry(key);
  if (layer === 0) return factory;
  const [base, ...others] = runtime.factoryKeyMaps ?? [];
  const found = others[layer - 1]?.get(key.index);
  if (!found) return model.layers().some((shown) => shown.layer === layer) ? factory : null;
  // Remapped before the keyboard came: such an action stands on both base layers.
  const onBase = base?.get(key.index);
  const isRemapped = onBase && !sameEntry(onBase, factory) && sameEntry(onBase, found);
  return model.firmware().layers.paired && layer === MAC_BASE && isRemapped ? factory : { ...found };
}
