import { drawRange } from "../../../ui/range-fields";
import type { MouseContext } from "../context";
import { hasFocus } from "./focus";
import { rangeText } from "./range-text";

export type Control = HTMLInputElement | HTMLSelectElement;
export type ControlValue = string | number | boolean | null;

/** How the panels fill and hide their controls. An id that isn't on the page is passed over. */
export interface MouseControls {
  /** Leaves the control alone in which the person is. */
  setControl(id: string, value: ControlValue, property?: "value" | "checked"): void;
  /** The same for a control at hand. */
  fillControl(control: Control, value: ControlValue, property?: "value" | "checked"): void;
  /** Shows or hides the card or group that the control stands in. */
  setSupported(id: string, supported: boolean): void;
  /** Shows or hides everything with this `data-mouse-feature`. */
  setFeature(name: string, shown: boolean): void;
  /** Fills a list; not again for the same key, which is the model's unless given. */
  configureSelect(
    id: string,
    entries: Iterable<readonly [value: string | number, label: string]>,
    key?: string,
  ): void;
  /** A slider's bar and text. */
  syncRangeControl(control: HTMLInputElement): void;
  /** A colour field's swatch. */
  syncColorControl(control: HTMLInputElement): void;
}

export function createMouseControls({ dom, ports, product }: MouseContext): MouseControls {
  const { tormakMouseWorkspace: workspace } = dom;
  /** Its change was taken: from here on it shows what the mouse holds, even while the focus is still there. */
  let committed: EventTarget | null = null;
  /** What the control that has the focus would show by now. */
  let missed: (() => void) | null = null;

  function syncRangeControl(slider: HTMLInputElement): void {
    if (slider.type !== "range") return;
    const { mouseRangeFormat, rangeFormat } = slider.dataset;
    const reading = {
      value: Number(slider.value),
      min: Number(slider.min || 0),
      max: Number(slider.max || 100),
    };
    drawRange(slider, () => rangeText(mouseRangeFormat ?? rangeFormat, reading));
  }

  function syncColorControl(control: HTMLInputElement): void {
    if (control.type === "color") control.style.setProperty("--swatch", control.value);
  }

  function syncLook(control: EventTarget | null): void {
    if (control instanceof HTMLSelectElement) ports.refreshSelect(control);
    if (!(control instanceof HTMLInputElement)) return;
    syncRangeControl(control);
    syncColorControl(control);
  }

  function fill(control: Control, value: ControlValue, property: "value" | "checked"): void {
    if (property === "checked") (control as HTMLInputElement).checked = Boolean(value);
    else control.value = String(value ?? "");
    syncLook(control);
  }

  const fillControl: MouseControls["fillControl"] = (control, value, property = "value") => {
    if (hasFocus(control) && control !== committed) missed = () => fill(control, value, property);
    else fill(control, value, property);
  };

  for (const control of workspace.querySelectorAll("input")) syncLook(control);
  workspace.addEventListener("focusin", () => {
    committed = null;
    missed = null;
  });
  workspace.addEventListener("input", ({ target }) => {
    committed = null;
    if (target instanceof HTMLInputElement) syncLook(target);
  });
  workspace.addEventListener(
    "change",
    ({ target }) => {
      committed = target;
      missed = null;
    },
    { capture: true },
  );
  workspace.addEventListener("focusout", () => {
    missed?.();
    missed = null;
  });

  return {
    fillControl,
    syncRangeControl,
    syncColorControl,

    setControl(id, value, property) {
      const control = document.getElementById(id);
      if (control instanceof HTMLInputElement || control instanceof HTMLSelectElement) {
        fillControl(control, value, property);
      }
    },

    setSupported(id, supported) {
      const control = document.getElementById(id);
      const group = control?.closest<HTMLElement>("[data-mouse-capability]") ?? control;
      if (group) group.hidden = !supported;
    },

    setFeature(name, shown) {
      for (const part of workspace.querySelectorAll<HTMLElement>(`[data-mouse-feature="${name}"]`)) {
        part.hidden = !shown;
      }
    },

    configureSelect(id, entries, key = product().spec.modelKey) {
      const select = document.getElementById(id);
      if (!(select instanceof HTMLSelectElement) || select.dataset.optionsKey === key) return;
      select.dataset.optionsKey = key;
      select.replaceChildren(...Array.from(entries, ([value, label]) => new Option(label, String(value))));
      if (select.parentElement) ports.enhanceSelects(select.parentElement);
      ports.refreshSelect(select);
    },
  };
}
