/*
 * Remaps five keys in a wide and a narrow window and checks that the new words don't wrap on their
 * keycaps. The stylesheets are loaded because the result depends on the real layout.
 */
import "../../styles.css";
import "../../styles-keyboards.css";
import "../../styles-mechanical-keyboards.css";
import { afterEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import { passTimeAtOnce } from "../../studio/test/time";
import { buttonIn, connectedKeyboard } from "./test/connected-keyboard";

passTimeAtOnce();

afterEach(() => void vi.restoreAllMocks());

test.each([
  [1440, 900],
  [390, 800],
])("at %i x %i short words on remapped keys stay in one line", async (width, height) => {
  await browser.viewport(width, height);
  const { dom, cap, told } = await connectedKeyboard("OV75PROV2", "keymap");
  document.body.classList.add("is-studio-open");
  document.body.dataset.deviceFamily = "pro-keyboard";
  const actions = { F1: "Escape", F2: "Space", F3: "Delete", F4: "Enter", F5: "Mute" };
  for (const [code, action] of Object.entries(actions)) {
    cap(code).click();
    buttonIn(dom.mechanicalKeymapActions, action).click();
    // Waits until the edit has been applied before the next key is clicked.
    await expect
      .poll(() => [cap(code).textContent, told()])
      .toEqual([action, expect.stringContaining("applied")]);
  }
  // Another font could have other widths, so lines are counted once the fonts have loaded.
  await document.fonts.ready;
  const lines = (code: string) => {
    const range = document.createRange();
    range.selectNodeContents(cap(code).querySelector(".keycap-label") as Element);
    // Rectangles with the same rounded top are on one line, so the size is the number of lines.
    return new Set([...range.getClientRects()].map(({ top }) => Math.round(top))).size;
  };
  expect(Object.keys(actions).map(lines)).toEqual([1, 1, 1, 1, 1]);
});
