/*
 * Joins the finish select, the view switches and the 2D and 3D keyboard view into one object for
 * the page. The select is created first because the keyboard view calls its syncSkinSelect on each
 * update.
 */
import type { Studio } from "../../core/page";
import { modelHas3dView } from "./available";
import { bindView } from "./controls";
import { createKeyboardView, type KeyboardView } from "./keyboard-view";
import { createSkinSelect, type SkinSelect } from "./skin-select";
import type { LoadViewerModule } from "./viewer";

export type View = KeyboardView & Pick<SkinSelect, "setRiloSkin">;

/** Creates the view of the keyboard. Without a 3D viewer it is always 2D. */
export function createView(studio: Studio, loadModule: LoadViewerModule | null): View {
  const { state } = studio;
  // Evaluated at each call, because the layout, finish and viewer state can change later.
  const canShowRilo3dView = () =>
    loadModule !== null && modelHas3dView(state) && !state.riloViewerUnavailable;
  const { syncSkinSelect, setRiloSkin } = createSkinSelect(studio, canShowRilo3dView);
  bindView(studio);
  return {
    ...createKeyboardView(studio, { loadModule, canShowRilo3dView, syncSkinSelect }),
    setRiloSkin,
  };
}
