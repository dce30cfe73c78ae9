/*
 * Drives the custom lists with real keys and clicks, and compares them with the native selects
 * behind them. One controller serves all tests: each test gets a new form with two selects, and
 * destroying the mirrors afterwards empties the controller for the next one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../styles.css";
import { createEnhancedSelectController } from "./enhanced-select";

const selects = createEnhancedSelectController();
let form: HTMLElement;
let output: HTMLSelectElement;
let slot: HTMLSelectElement;

function addSelect(label: string, options: string): HTMLSelectElement {
  const field = document.createElement("label");
  field.className = "field";
  field.innerHTML = `<span>${label}</span><select class="control">${options}</select>`;
  form.append(field);
  return field.querySelector("select") as HTMLSelectElement;
}

beforeEach(() => {
  form = document.body.appendChild(document.createElement("form"));
  // The hidden note must stay out of the button's name, and the disabled C gives the arrow keys
  // something to skip.
  output = addSelect(
    "Output <small hidden>Not stored</small>",
    "<option>A<option selected>B<option disabled>C<option>D",
  );
  // Set before enhancing, because the controller remembers this value and later restores it.
  output.tabIndex = 3;
  slot = addSelect("Slot", "<option>One<option>Two");
  selects.enhanceAll();
  // The second call must skip selects that already have a mirror.
  selects.enhanceAll();
});

afterEach(() => {
  selects.destroy();
  form.remove();
});

test("keys move a mark past disabled options, and only Enter or Space chooses the marked one", async () => {
  const events: string[] = [];
  for (const type of ["input", "change"]) {
    form.addEventListener(type, () => events.push(`${type} ${output.value}`));
  }
  // The focus stays on the list itself, so the marked option is found through the id that the list
  // names.
  const marked = () => {
    const list = document.activeElement as HTMLElement;
    expect(list.role).toBe("listbox");
    return document.getElementById(list.getAttribute("aria-activedescendant") ?? "")?.textContent;
  };
  const button = page.getByRole("button", { name: "Output: B" });
  (button.element() as HTMLElement).focus();
  // Property names must be unique, so the second ArrowDown carries a space that is trimmed before
  // typing. From B, down skips C to D, then wraps to A, and up wraps back to D.
  const steps = {
    "{ArrowDown}": "D",
    "{ArrowDown} ": "A",
    "{ArrowUp}": "D",
    "{Home}": "A",
    "{End}": "D",
    a: "A",
  };
  for (const [key, option] of Object.entries(steps)) {
    await userEvent.keyboard(key.trim());
    expect(marked()).toBe(option);
  }
  // New options and a value from the device don't move the mark.
  output.replaceChildren(...["New", "B", "A"].map((text) => new Option(text)));
  // Waiting for the new option lets the mutation observer redraw the list before the mark is read.
  await expect.element(page.getByRole("option", { name: "New" })).toBeVisible();
  // The old A element is gone, so the mark has to find the new one by its value.
  expect(marked()).toBe("A");
  for (const leave of ["{Escape}", "{ArrowUp}{Tab}"]) {
    await userEvent.keyboard(leave);
    await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  }
  // Both ways of leaving drop the mark: no event fires, and the value is still the first of the
  // new options.
  expect([events, output.value]).toEqual([[], "New"]);

  // Tab has moved the focus on to the next field, so it must be brought back.
  (page.getByRole("button", { name: "Output: New" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await userEvent.keyboard("{End} ");
  expect(events).toEqual(["input B", "change B", "input A", "change A"]);
  await expect.element(page.getByRole("button", { name: "Output: A" })).toHaveFocus();
});

test("one list is open at a time, and Escape closes it before anything around it", async () => {
  await page.getByRole("button", { name: "Output" }).click();
  // Tab closes the first list and lands on the button of the second select, which Enter then
  // opens.
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("listbox")).toHaveAccessibleName("Slot");
  let escapes = 0;
  // The form is an ancestor of the list, so it hears only the keys that the list lets through.
  form.addEventListener("keydown", () => escapes++);
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  expect(escapes).toBe(0);
  await userEvent.keyboard("{Escape}");
  expect(escapes).toBe(1);
});

test("a click on an option chooses it and closes the list", async () => {
  await page.getByRole("button", { name: "Slot" }).click();
  await page.getByRole("option", { name: "Two" }).click();
  expect(slot.value).toBe("Two");
  await expect
    .element(page.getByRole("button", { name: "Slot: Two" }))
    .toHaveAttribute("aria-expanded", "false");
  await expect.element(page.getByRole("button", { name: "Slot: Two" })).toHaveFocus();
});

test("the button follows the native select, and removing it restores the select's attributes", async () => {
  slot.disabled = true;
  // Setting the property fires no change event, so the button can learn of it only from the
  // observed attribute.
  await expect.element(page.getByRole("button", { name: "Slot" })).toBeDisabled();
  output.add(new Option("E", "e", true, true));
  await expect.element(page.getByRole("button", { name: "Output: E" })).toBeVisible();

  // Only the mirror inside this label goes, so one of the two remains.
  selects.destroy(output.closest("label") ?? document);
  expect(form.querySelectorAll(".enhanced-select")).toHaveLength(1);
  selects.destroy();
  expect(output.getAttribute("tabindex")).toBe("3");
  // This select had no tabindex before, so the attribute must be removed, not set to a default.
  expect(slot.hasAttribute("tabindex")).toBe(false);
});
