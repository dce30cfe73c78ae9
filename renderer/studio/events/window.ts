import type { Studio } from "../core/page";
import { bindAll } from "./bind";

export function bindWindow(studio: Studio): void {
  const { page } = studio;
  const resized = () => {
    page.scheduleResponsiveLayout();
    page.profiles?.closeProfileIconPicker({ restoreFocus: false });
  };
  bindAll(studio, [
    [window, "resize", resized],
    // Back and forward
    [window, "popstate", () => page.syncAppRoute({ replace: true })],
    // Another window of the studio saved profiles.
    [window, "storage", (event: StorageEvent) => page.profiles?.handleExternalProfileStoreChange(event)],
  ]);
}
