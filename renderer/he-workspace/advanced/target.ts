import type { Studio } from "../../core/page";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";
import { isKeymapTargetKey, keymapUnavailableMessage, selectedPrimaryKey } from "../keys/roles";

export interface BindingTarget {
  readonly key: LayoutKey;
  /** The layer that was on screen when the user clicked. */
  readonly layer: KeyLayer;
}

/** Returns the selected key. If there is none, logs the reason and returns null. */
export function bindingTarget(
  { state, page }: Studio,
  source: string,
  nothingSelected: string,
): BindingTarget | null {
  const key = selectedPrimaryKey(state);
  if (key && isKeymapTargetKey(state, key)) return { key, layer: state.layer };
  page.core.log(source, key ? keymapUnavailableMessage(state, key) : nothingSelected);
  return null;
}
