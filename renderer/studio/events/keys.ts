import type { Studio } from "../../core/page";
import { handlePhysicalPreviewKey } from "../../he-workspace/view/key-preview";
import { setSkinSelectOpen } from "../../he-workspace/view/skin-select";
import { setLayoutSelectOpen } from "../navigation/layout-select";

export function bindKeys(studio: Studio): void {
  const { state, dom, page } = studio;
  /** Key presses that the keyboard on screen shows, by key code. */
  const shown = new Map<string, KeyboardEvent>();
  const palettes = [dom.remapPalette, dom.triggerPalette, dom.lightingPalette];

  function release(code: string): void {
    const press = shown.get(code);
    shown.delete(code);
    if (press) handlePhysicalPreviewKey(studio, press, false);
  }

  function closeEverything(): void {
    const { profiles } = page;
    setLayoutSelectOpen(dom, false);
    setSkinSelectOpen(dom, false);
    profiles?.setProfileSelectOpen(false);
    page.selects.close();
    profiles?.closeAccountManager();
    profiles?.closeProfileIconPicker();
    profiles?.closeProfileManager();
    profiles?.closeProfileAuth();
    // The Linux setup may have been opened from the update's dialog, which then stays open.
    if (dom.linuxSetupOverlay?.hidden === false) page.linuxSetup.closeLinuxSetup();
    else page.firmware?.closeFirmwareOverlay();
    if (palettes.some((palette) => palette.contains(document.activeElement)))
      page.selection.closeKeyPalette();
    else if (state.selected.size > 0) page.selection.clearSelection();
  }

  document.addEventListener("keydown", (event) => {
    // The typing test gets every key that it can use, including Escape.
    if (page.typingTest?.handleKeydown(event)) return;
    if (handlePhysicalPreviewKey(studio, event, true) && !event.repeat) shown.set(event.code, event);
    if (event.key === "Escape") closeEverything();
  });
  document.addEventListener("keyup", ({ code }) => release(code));
  // If the window loses the focus during a press, for example with Alt+Tab, it doesn't get the release.
  window.addEventListener("blur", () => [...shown.keys()].forEach(release));
}
