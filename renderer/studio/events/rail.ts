import { bindAll } from "../../core/bind";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { familyWorkspace, type Workspace } from "../../registry";

/** Binds the rail. The device on screen decides what a section opens. */
export function bindRail(studio: Studio): void {
  const { state, dom, page } = studio;
  const open: Record<Workspace, (section: string) => void> = {
    studio: (section) => page.navigation.setTab(section),
    headset: (section) => page.headset?.setSection(section),
    mouse: (section) => page.mouse?.setSection(section),
    preview: () => {},
  };
  const openSection = ({ target }: MouseEvent) => {
    const section = (target as Element).closest<HTMLElement>("[data-rail-item]")?.dataset.railItem;
    if (!section) return;
    open[familyWorkspace(state.deviceLibrary.family)](section);
    // In a narrow window the page scrolls as a whole.
    for (const scroller of $$(".app-shell, .device-hub")) scroller.scrollTop = 0;
  };
  bindAll(studio, [
    [dom.deviceRailNav, "click", openSection],
    [dom.railUtility, "click", openSection],
    [dom.deviceHubButton, "click", () => page.hub.openDeviceHub()],
  ]);
}
