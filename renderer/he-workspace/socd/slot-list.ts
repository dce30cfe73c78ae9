/*
 * Keeps one row element per saved SOCD slot and brings the list on the page in line with the rules
 * that `show` gets. A pass first drops the rows of slots that are gone, then reuses or clones a
 * row for each rule and fills it, and last moves the rows that are out of place. The map from slot
 * to row lives as long as the list, so a row survives any number of passes.
 */
import type { Studio } from "../../core/page";
import type { SocdRule } from "../../core/state/he-settings";
import { setText } from "../../core/texts";
import { SOCD_MODES } from "../../devices/he-keyboard/socd-protocol";
import { keyNameByHidCode } from "../keys/library";

export interface SlotList {
  /** `selected`: the slot in the editor. A row is kept as long as its slot is in use, so that it keeps the focus. */
  show(rules: readonly SocdRule[], selected: number | null): void;
}

export function createSlotList({ state, dom }: Studio): SlotList {
  const rows = new Map<number, HTMLElement>();

  function createRow(slot: number): HTMLElement {
    const row = dom.socdSlotTemplate.content.firstElementChild?.cloneNode(true) as HTMLElement;
    row.dataset.socdSlot = String(slot);
    for (const button of row.querySelectorAll("button")) {
      // Done once per clone, because a row never changes its slot.
      button.ariaLabel = (button.ariaLabel ?? "").replace("#", String(slot));
    }
    return row;
  }

  function showRule(row: HTMLElement, { index, keyCode1, keyCode2, model }: SocdRule): void {
    const names = [keyCode1, keyCode2].map((usage) => keyNameByHidCode(state, usage));
    setText(row.querySelector("span"), `#${index}`);
    setText(row.querySelector("b"), names.join(" / "));
    setText(row.querySelector("small"), SOCD_MODES[model]?.label ?? `Mode ${model}`);
    for (const button of row.querySelectorAll("button")) {
      // A button marked busy or done keeps its disabled state, so a redraw during a write doesn't
      // enable it early.
      if (!button.matches(".is-busy, .is-done")) button.disabled = !state.socdPower;
    }
  }

  return {
    show(rules, selected) {
      const used = new Set(rules.map(({ index }) => index));
      for (const [slot, row] of rows) {
        if (used.has(slot)) continue;
        row.remove();
        rows.delete(slot);
      }
      for (const rule of rules) {
        const row = rows.get(rule.index) ?? createRow(rule.index);
        rows.set(rule.index, row);
        row.classList.toggle("is-selected", rule.index === selected);
        showRule(row, rule);
      }
      const inOrder = rules.flatMap(({ index }) => rows.get(index) ?? []);
      // A row that is moved loses the focus.
      for (const [place, row] of inOrder.entries()) {
        // `children` is live. With rows 0 and 3 on the page and a new rule in slot 1, place 1
        // holds row 3, so row 1 goes before it, and place 2 then finds row 3 where it belongs.
        const there = dom.socdList.children[place];
        if (there !== row) dom.socdList.insertBefore(row, there ?? null);
      }
      dom.socdEmpty.hidden = rules.length > 0;
    },
  };
}
