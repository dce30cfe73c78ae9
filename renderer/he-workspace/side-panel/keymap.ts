/*
 * Builds the strip of keymap buttons from a fixed table. A button with a code remaps keys and
 * applies the result at once, and the one without takes the reset path. The strip's label is
 * worked out when the strip is built, while the reset checks the selection on click.
 */
import type { Studio } from "../../core/page";
import { remapKeyByCode } from "../keys/library";
import { getSelectedKeys, keymapTargetKeys } from "../keys/roles";
import type { ShortcutStrip } from "./shortcut";

/** Shortcuts for common actions. The one without a code restores the key's factory action. */
const KEYMAP_SHORTCUTS = [
  { label: "Esc", code: "Escape" },
  { label: "Tab", code: "Tab" },
  { label: "Space", code: "Space" },
  { label: "Enter", code: "Enter" },
  { label: "L-Ctrl", code: "ControlLeft" },
  { label: "Default", code: "" },
] as const;

export function keymapStrip({ state, page }: Studio): ShortcutStrip {
  function restoreFactoryKey(): unknown {
    if (getSelectedKeys(state).length > 0) return page.keymap.resetKeyMapping();
    return page.core.log("Default shortcut", "Select a key first.");
  }

  function remapTo(code: string): unknown {
    const action = remapKeyByCode(state, code);
    // Applying needs a staged change, so a code without an action or a refused staging stops
    // before the write.
    if (!action || !page.keymap.stageRemapForSelection(action, "Remap shortcut")) return;
    return page.keymap.applyKeyMapping();
  }

  return {
    title: "Keymap shortcuts",
    label: keymapTargetKeys(state).length > 0 ? "Apply to selected" : "Select a key",
    shortcuts: KEYMAP_SHORTCUTS.map(({ label, code }) => ({
      label,
      run: () => (code ? remapTo(code) : restoreFactoryKey()),
    })),
  };
}
