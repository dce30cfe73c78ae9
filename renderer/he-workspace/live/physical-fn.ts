import type { Studio } from "../../core/page";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";

/** Shows the Fn layer while the keyboard's own Fn key is held, and the previous layer afterwards. */
export function createPhysicalFn({ state, page }: Studio): (pressed: boolean) => void {
  let layerBefore: KeyLayer | null = null;
  return (pressed) => {
    if (pressed === (layerBefore !== null)) return;
    const layer = layerBefore ?? "fn";
    layerBefore = pressed ? state.layer : null;
    page.selection.setLayer(layer);
  };
}
