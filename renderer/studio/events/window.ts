import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { PRIMARY_RECOVERY_KEY, SHADOW_RECOVERY_KEY } from "../../he-workspace/cleanup/recovery";

export function bindWindow(studio: Studio): void {
  const { page } = studio;
  /** Handles changes by another window of Studio, which saved profiles or paused a keyboard's keys. */
  const otherWindowStored = (event: StorageEvent) => {
    page.profiles?.handleExternalProfileStoreChange(event);
    if (event.key === PRIMARY_RECOVERY_KEY || event.key === SHADOW_RECOVERY_KEY) {
      page.cleanup?.handleStorageChange();
    }
  };
  bindAll(studio, [
    [window, "resize", () => page.profiles?.closeProfileIconPicker({ restoreFocus: false })],
    // Back and forward buttons
    [window, "popstate", () => page.navigation.syncAppRoute({ replace: true })],
    [window, "storage", otherWindowStored],
  ]);
}
