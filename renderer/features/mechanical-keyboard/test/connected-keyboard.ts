/*
 * Opens a studio test bench with a mechanical keyboard controller, plugs in a simulated board and
 * connects it through the page. Tests then act on the page's own elements, with helpers that find
 * a button by its label or fill in a field.
 */
import { expect } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import { openTestBench } from "../../../studio/test/bench";
import { wireMechanicalKeyboard } from "../../../studio/wiring/mechanical-keyboard";
import { createMechanicalKeyboardController } from "..";

/** For page tests: connects a mechanical keyboard and opens a section. */
export async function connectedKeyboard(modelKey: string, tab: string, options?: PlugOptions) {
  const studio = await openTestBench((opened) => ({
    mechanical: createMechanicalKeyboardController(wireMechanicalKeyboard(opened)),
  }));
  const { bench, page, dom, state } = studio;
  async function connect(plugged?: PlugOptions) {
    const keyboard = await bench.plug(modelKey, plugged);
    bench.choose(modelKey);
    // The arguments are evaluated in order, so the log is read after the attempt and its newest
    // detail explains a failure.
    expect(await page.connection.connectDevice(), state.log[0]?.detail).toBe(true);
    page.view.setKeyboardView("2d");
    page.mechanical?.setTab(tab);
    return keyboard;
  }
  return {
    ...studio,
    keyboard: await connect(options),
    connect,
    cap: (code: string) => {
      // Looked up at each call, so it follows the layout that is current then.
      const index = state.layout?.keys.find((key) => key.code === code)?.index;
      return dom.mechanicalKeyboardCanvas.querySelector<HTMLElement>(
        `[data-index="${index}"]`,
      ) as HTMLElement;
    },
    /** Returns the newest entry of the log. */
    told: () => [state.log[0]?.message, state.log[0]?.detail].join(": "),
  };
}

export function buttonIn(group: HTMLElement, label: string): HTMLButtonElement {
  // The whole text must match, including spaces, and the first match wins.
  const button = [...group.querySelectorAll("button")].find(({ textContent }) => textContent === label);
  if (!button) throw new Error(`There is no button "${label}".`);
  return button;
}

export function type(field: HTMLInputElement, text: string): void {
  field.focus();
  field.value = text;
  // Setting a value from code fires no event. This one doesn't bubble, so a listener on a parent
  // hears it only while capturing.
  field.dispatchEvent(new Event("input"));
}
