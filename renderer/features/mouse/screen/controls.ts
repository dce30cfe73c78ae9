import { drawRange } from "../../../ui/range-fields";
import type { MouseContext } from "../context";
import { hasFocus } from "./focus";
import { rangeText } from "./range-text";

export type Control = HTMLInputElement | HTMLSelectElement;
export type ControlValue = string | number | boolean | null;

/** Fills and hides the panels' controls. Ignores ids that aren't on the page. */
export interface MouseControls {
  /** Fills a control, unless the user is in it. */
  setControl(id: string, value: ControlValue, property?: "value" | "checked"): void;
  /** Like `setControl`, but for an element. */
  fillControl(control: Control, value: ControlValue, property?: "value" | "checked"): void;
  /** Shows or hides the card or group that contains the control. */
  setSupported(id: string, supported: boolean): void;
  /** Shows or hides all elements with this `data-mouse-feature`. */
  setFeature(name: string, shown: boolean): void;
  /** Fills a list, unless it was already filled for the same key. By default, the key is the model's. */
  configureSelect(
    id: string,
    entries: Iterable<readonly [value: string | number, label: string]>,
    key?: string,
  ): void;
  /** Updates a slider's bar and text. */
  syncRangeControl(control: HTMLInputElement): void;
  /** Updates a color field's swatch. */
  syncColorControl(control: HTMLInputElement): void;
}

export function createMouseControls({ dom, ports, product }: MouseContext): MouseControls {
  const { tormakMouseWorkspace: workspace } = dom;
  /** The control whose change was accepted. It now shows the mouse's value, even if it still has the focus. */
  let committed: EventTarget | null = null;
  /** Shows the value that the focused control didn't get while the user was in it. */
  let missed: (() => void) | null = null;
  /** True if the user has edited the focused control since its last change. */
  let isEdited = false;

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
    isEdited = false;
  });
  workspace.addEventListener("input", ({ target }) => {
    committed = null;
    isEdited = true;
    if (target instanceof HTMLInputElement) syncLook(target);
  });
  workspace.addEventListener(
    "change",
    ({ target }) => {
      committed = target;
      missed = null;
      isEdited = false;
    },
    { capture: true },
  );
  workspace.addEventListener("focusout", ({ target }) => {
    // If the user has typed the number that the field showed before, the browser reports no change.
    if (missed && isEdited) target?.dispatchEvent(new Event("change", { bubbles: true }));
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
