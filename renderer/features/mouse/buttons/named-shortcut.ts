/*
 * Edits one key with its modifiers and shows the combination as text. The fields hold the state:
 * show sets them from a stored shortcut, and read combines them again for the preview and for
 * callers.
 */
import type { MouseShortcut, NamedShortcut } from "../../../devices/mouse/mouse-settings";
import { SELKA_MODIFIERS, selkaShortcutLabel } from "../../../devices/mouse/selka-protocol/vocabulary";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import { chooseKey, fillKeyOptions } from "./key-options";

/**
 * Ctrl + C, shown when a button has no shortcut of this kind.
 */
const COPY: NamedShortcut = { modifiers: SELKA_MODIFIERS.ctrl, key: 0x06 };

/** Creates the editor for a key with its modifiers. For mice that store keys by name. */
export function createNamedShortcut({ ports, ready }: MouseContext) {
  const section = control(MOUSE_IDS.namedShortcutEditor, HTMLElement);
  const key = control(MOUSE_IDS.shortcutKey, HTMLSelectElement);
  const preview = control(MOUSE_IDS.shortcutPreview, HTMLElement);
  const chips = [
    ...control(MOUSE_IDS.shortcutModifiers, HTMLElement).querySelectorAll<HTMLInputElement>("input"),
  ];

  // Each checked chip adds its bit, so 4 and 8 give 12.
  const read = (): NamedShortcut => ({
    modifiers: chips.reduce((bits, chip) => (chip.checked ? bits | Number(chip.value) : bits), 0),
    key: Number(key.value),
  });

  function showPreview(): void {
    preview.textContent = selkaShortcutLabel(read());
  }

  function enable(): void {
    for (const each of [...chips, key]) each.disabled = !ready();
    ports.refreshSelect(key);
  }

  // Covers the chips and the key list together. Values set by a script fire no change event, so
  // show updates the preview itself.
  section.addEventListener("change", showPreview);

  return {
    read,
    enable,
    show(stored: MouseShortcut | null | undefined): void {
      const shown = stored && "key" in stored ? stored : COPY;
      if (key.options.length === 0) fillKeyOptions(key);
      for (const chip of chips) chip.checked = (shown.modifiers & Number(chip.value)) !== 0;
      // Key 0 is replaced by C, but the stored modifiers stay.
      chooseKey(key, shown.key || COPY.key);
      enable();
      showPreview();
    },
  };
}
