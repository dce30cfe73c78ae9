import {
  SELKA_KEYS,
  SELKA_MOUSE_CODES,
  selkaKeyLabel,
} from "../../../devices/mouse/selka-protocol/vocabulary";

/** Fills a list with all keys that have a name. */
export function fillKeyOptions(select: HTMLSelectElement, { includeMouse = false } = {}): void {
  const groups = [
    ...(includeMouse ? [["Mouse buttons", SELKA_MOUSE_CODES] as const] : []),
    ["Keyboard", SELKA_KEYS] as const,
  ];
  select.replaceChildren(
    ...groups.map(([label, keys]) => {
      const group = document.createElement("optgroup");
      group.label = label;
      group.append(...keys.map(([code, name]) => new Option(name, String(code))));
      return group;
    }),
  );
}

/** Chooses a key. Adds it if the list lacks it, because saving would drop it otherwise. */
export function chooseKey(select: HTMLSelectElement, code: number): void {
  select.value = String(code);
  if (select.selectedIndex >= 0) return;
  select.add(new Option(selkaKeyLabel(code), String(code)));
  select.value = String(code);
}
