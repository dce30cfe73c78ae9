import { formatTriggerMm, LEGACY_TRIGGER_UNIT_MM } from "../devices/he-keyboard/trigger-units";
import { rangeIcon } from "./range-icons";

export interface RangeFieldPorts {
  /** The connected keyboard's travel step in millimetres. */
  triggerUnitMm(): number;
}

export interface RangeFieldParts {
  field: HTMLElement;
  output: HTMLElement;
}

/** Sliders in a `.range-field`: an icon and a caption, the value in its unit, a ruler that shows both. */
export function createRangeFields({ triggerUnitMm }: RangeFieldPorts) {
  function rangeValueText(slider: HTMLInputElement): string {
    const value = Number(slider.value);
    const { rangeFormat, rangeUnit } = slider.dataset;
    if (rangeFormat === "depth") {
      const unit = rangeUnit === "trigger" ? triggerUnitMm() : LEGACY_TRIGGER_UNIT_MM;
      return `${formatTriggerMm(value, unit)} mm`;
    }
    return rangeFormat === "percent" ? `${Math.round(rangePercent(slider))}%` : String(value);
  }

  const updateRangeProgress = (slider: HTMLInputElement) => drawRange(slider, rangeValueText);

  function setRangeValue(slider: HTMLInputElement, value: number): void {
    const { min, max } = rangeLimits(slider);
    slider.value = String(Math.min(max, Math.max(min, value)));
    updateRangeProgress(slider);
  }

  function syncRangeProgress(): void {
    // The mice's workspace has units of its own.
    const sliders = 'input[type="range"]:not([data-mouse-range-format])';
    for (const slider of document.querySelectorAll<HTMLInputElement>(sliders)) {
      updateRangeProgress(slider);
    }
  }

  return { rangeValueText, enhanceRangeField, updateRangeProgress, setRangeValue, syncRangeProgress };
}

/** Draws a slider and its field as it stands now. */
export function drawRange(slider: HTMLInputElement, valueText: (slider: HTMLInputElement) => string): void {
  const progress = `${rangePercent(slider)}%`;
  slider.style.setProperty("--range-progress", progress);
  const parts = enhanceRangeField(slider);
  if (!parts) return;
  parts.field.style.setProperty("--range-progress", progress);
  const text = valueText(slider);
  showRangeText(parts.output, text);
  slider.setAttribute("aria-valuetext", text);
}

/** Gives the slider's field its icon and its value element, once. */
function enhanceRangeField(slider: HTMLInputElement): RangeFieldParts | null {
  const field = slider.closest<HTMLElement>(".range-field");
  if (!field) return null;
  const caption = field.querySelector<HTMLElement>(":scope > span");
  if (caption && !caption.classList.contains("range-field-label")) {
    const icon = document.createElement("span");
    icon.className = "range-field-icon";
    icon.ariaHidden = "true";
    icon.append(rangeIcon(slider.dataset.rangeIcon));
    caption.classList.add("range-field-label");
    caption.prepend(icon);
  }
  const output = field.querySelector<HTMLElement>(":scope > .range-field-value") ?? addOutput(field, slider);
  return { field, output };
}

function addOutput(field: HTMLElement, slider: HTMLInputElement): HTMLOutputElement {
  const output = document.createElement("output");
  output.className = "range-field-value";
  if (slider.id) output.htmlFor.value = slider.id;
  // The slider speaks its own value; unhidden, this would say it again at every step.
  output.ariaHidden = "true";
  field.append(output);
  return output;
}

/** Writes a value with its unit set apart, so that the figures stand out. */
export function showRangeText(output: HTMLElement, text: string): void {
  if (output.textContent === text) return;
  const figures = /^[-+]?[\d.]+/.exec(text)?.[0] ?? text;
  const unit = text.slice(figures.length);
  const { firstChild, lastElementChild } = output;
  // While it slides, only the figures change.
  if (firstChild && (lastElementChild?.textContent ?? "") === unit) firstChild.nodeValue = figures;
  else output.replaceChildren(figures, ...(unit ? [small(unit)] : []));
}

function small(text: string): HTMLElement {
  const element = document.createElement("small");
  element.textContent = text;
  return element;
}

function rangeLimits(slider: HTMLInputElement): { min: number; max: number } {
  return { min: Number(slider.min || 0), max: Number(slider.max || 100) };
}

export function rangePercent(slider: HTMLInputElement): number {
  const { min, max } = rangeLimits(slider);
  return ((Number(slider.value) - min) / Math.max(1, max - min)) * 100;
}
