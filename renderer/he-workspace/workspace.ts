import type { Studio } from "../studio/core/page";
import { createResponsiveLayout, type ResponsiveLayout } from "./canvas/responsive-layout";
import { createRefresh, type Refresh } from "./refresh";
import { createKeySelection, type KeySelection } from "./selection/selection";
import { createSidePanel, type SidePanel } from "./side-panel";
import { createKeyboardView, type KeyboardView } from "./view/keyboard-view";
import { createSkinSelect, type SkinSelect } from "./view/skin-select";
import type { LoadViewerModule } from "./view/viewer";

/** The page functions of the Hall-effect keyboard's screens. */
export interface HeWorkspace
  extends Refresh,
    ResponsiveLayout,
    KeySelection,
    KeyboardView,
    SkinSelect,
    SidePanel {}

/** Without a 3D viewer, keyboards are shown flat. */
export function createHeWorkspace(studio: Studio, loadViewer: LoadViewerModule | null): HeWorkspace {
  return {
    ...createRefresh(studio),
    ...createResponsiveLayout(studio),
    ...createKeySelection(studio),
    ...createKeyboardView(studio, loadViewer),
    ...createSkinSelect(studio),
    ...createSidePanel(studio),
  };
}
