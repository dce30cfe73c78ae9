import { formatTriggerMm, LEGACY_TRIGGER_UNIT_MM } from "../devices/he-keyboard/trigger-units";
import { rangeIcon } from "./range-icons";

export interface RangeFieldPorts {
  /** The travel step of the connected keyboard in millimeters. */
  triggerUnitMm(): number;
}

export interface RangeFieldParts {
  field: HTMLElement;
  output: HTMLElement;
}

/**
 * Controls the sliders in a `.range-field`, which have an icon, a caption, the value with its unit, and a
 * ruler.
 */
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
    // The mice's workspace formats its own values, and the headset has sliders whose level isn't known.
    const sliders = 'input[type="range"]:not([data-mouse-range-format], [aria-valuetext="Unavailable"])';
    for (const slider of document.querySelectorAll<HTMLInputElement>(sliders)) {
      updateRangeProgress(slider);
    }
  }

  return { rangeValueText, enhanceRangeField, updateRangeProgress, setRangeValue, syncRangeProgress };
}

/** Draws a slider and its field with the current value. */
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

/** Adds the icon and the value element to the slider's field, once. */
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
  // Screen readers already read the slider's value. They would repeat this one at every step.
  output.ariaHidden = "true";
  field.append(output);
  return output;
}

/** Shows a value and, in a separate element, its unit, so that the number stands out. */
export function showRangeText(output: HTMLElement, text: string): void {
  if (output.textContent === text) return;
  const figures = /^[-+]?[\d.]+/.exec(text)?.[0] ?? text;
  const unit = text.slice(figures.length);
  const { firstChild, lastElementChild } = output;
  // While the slider moves, only the number changes.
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

function rangePercent(slider: HTMLInputElement): number {
  const { min, max } = rangeLimits(slider);
  return ((Number(slider.value) - min) / Math.max(1, max - min)) * 100;
}
