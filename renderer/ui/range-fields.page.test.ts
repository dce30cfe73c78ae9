/*
 * Checks the text, the limits and the fill of sliders in a real document. One set of range fields
 * serves all tests and reads the travel step through a callback, so a test changes `unit` before
 * it draws.
 */
import { beforeEach, expect, test } from "vitest";
import { createRangeFields } from "./range-fields";

let unit = 0.1;
const ranges = createRangeFields({ triggerUnitMm: () => unit });

function addSlider(attributes: string, fieldClass = "range-field"): HTMLInputElement {
  const field = document.body.appendChild(document.createElement("label"));
  field.className = fieldClass;
  field.innerHTML = `<span>Caption</span><input type="range" ${attributes}>`;
  return field.querySelector("input") as HTMLInputElement;
}

// `syncRangeProgress` goes through the whole document, so sliders of earlier tests have to go.
beforeEach(() => {
  document.body.replaceChildren();
});

// Depth is value times unit: 150 × 0.01 gives 1.50 mm. Without the "trigger" unit the keyboard's
// step is ignored, so 20 stays 2.0 mm although the step is 0.01.
test.each([
  {
    attributes: 'min="1" max="40" value="15" data-range-format="depth" data-range-unit="trigger"',
    text: "1.5 mm",
  },
  {
    attributes: 'min="10" max="400" value="150" data-range-format="depth" data-range-unit="trigger"',
    step: 0.01,
    text: "1.50 mm",
  },
  { attributes: 'min="1" max="40" value="20" data-range-format="depth"', step: 0.01, text: "2.0 mm" },
  { attributes: 'min="0" max="4" value="1" data-range-format="percent"', text: "25%" },
  { attributes: 'min="0" max="7" value="3" data-range-format="value"', text: "3" },
])("$attributes shows $text", ({ attributes, step = 0.1, text }) => {
  unit = step;
  const slider = addSlider(attributes);
  ranges.syncRangeProgress();
  // Drawing a second time must not add a second icon or output, which the count of two elements
  // below proves.
  ranges.updateRangeProgress(slider);
  expect(slider.getAttribute("aria-valuetext")).toBe(text);
  const field = slider.closest("label");
  expect(field?.textContent).toBe(`Caption${text}`);
  expect(field?.querySelectorAll("svg, output")).toHaveLength(2);
});

test("values outside the range are limited to it", () => {
  const slider = addSlider('min="1" max="40" value="15"');
  ranges.setRangeValue(slider, 55);
  expect(slider.value).toBe("40");
  ranges.setRangeValue(slider, -3);
  expect(slider.value).toBe("1");
});

// Without a `.range-field` around it, the slider has no place for an icon or a value, so drawing
// stops after the fill: (1 - 0) / 4 is 25%.
test("a slider outside a range field only gets its fill", () => {
  const slider = addSlider('min="0" max="4" value="1"', "field");
  ranges.updateRangeProgress(slider);
  expect(slider.style.getPropertyValue("--range-progress")).toBe("25%");
  expect(slider.hasAttribute("aria-valuetext")).toBe(false);
  expect(document.querySelector("output")).toBeNull();
});
