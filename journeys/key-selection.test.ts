/*
 * Checks in a real browser how keys get selected on screen and that the palette opened for a key
 * leaves other keys within reach. Each test plugs in a simulated keyboard, waits for its keycaps,
 * acts with mouse or keyboard and reads the result back from the page. In the first test the
 * selection left by one gesture is the starting point of the next, so its steps can't be reordered
 * freely.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { useStudio } from "./studio";

const studio = useStudio();

/** Opens a keyboard's page. Returns functions that use its keys. */
async function openKeyboard(modelKey: string) {
  const page = await studio.open();
  await page.evaluate((model) => simulator.plug(model, { granted: true }), modelKey);
  await page.locator("body.is-studio-open .keycap:visible").first().waitFor();
  return { page, ...hands(page) };
}

function hands(page: Page) {
  // The title begins with the key's name and an opening bracket, so a search for W can't also find
  // a longer name that starts with W.
  const cap = (name: string) => page.locator(`.keycap[title^="${name} ("]`).filter({ visible: true });
  async function point(name: string, corner = false): Promise<[x: number, y: number]> {
    const box = await cap(name).boundingBox();
    if (!box) throw new Error(`${name} is not on screen`);
    // A corner point lies one pixel outside the key, up and to the left, so a press there starts a
    // frame instead of painting.
    return corner ? [box.x - 1, box.y - 1] : [box.x + box.width / 2, box.y + box.height / 2];
  }
  return {
    cap,
    selected: () =>
      page
        .locator(".keycap.is-selected > .keycap-label")
        .allTextContents()
        .then((names) => names.join(" ")),
    /** Drags from the first key to the last. With `beside`, the drag starts next to the first key. */
    async drag(names: string[], { beside = false } = {}) {
      const [first = "", ...others] = names;
      await page.mouse.move(...(await point(first, beside)));
      await page.mouse.down();
      for (const name of others) await page.mouse.move(...(await point(name)), { steps: 4 });
      await page.mouse.up();
    },
  };
}

it.each(["VE75VIRADU", "DT61USQMHMHEARGB", "DT61USQMHMHEPLRGB"])(
  "%s: keys are chosen by clicks, by painting, by a frame and from the keyboard",
  async (modelKey) => {
    const { page, cap, drag, selected } = await openKeyboard(modelKey);

    await cap("W").click();
    await cap("A").click({ modifiers: ["Shift"] });
    expect(await selected()).toBe("W A");
    await cap("Esc").click();
    // The user presses the real keys to see them move.
    for (const key of ["Space", "Enter"]) await page.keyboard.press(key);
    expect(await selected()).toBe("Esc");

    // The click at the end of a drag must not select only the last key.
    await drag(["W", "S", "D"]);
    expect(await selected()).toBe("W S D");
    // The frame also takes in E, A and S, which the drag doesn't name.
    await drag(["W", "D"], { beside: true });
    expect(await selected()).toBe("W E A S D");
    await page.keyboard.down("Control");
    await drag(["1!", "3#"], { beside: true });
    await page.keyboard.up("Control");
    // With Control held, the new frame adds to the five keys. Labels are read in page order, so
    // the keys chosen last come first.
    expect(await selected()).toBe("1! 2@ 3# W E A S D");

    await cap("E").focus();
    // From E the arrow moves to R, Enter selects only R, the next arrow moves to T, and
    // Shift+Space adds T.
    for (const key of ["ArrowRight", "Enter", "ArrowRight", "Shift+Space"]) {
      await page.keyboard.press(key);
    }
    expect(await selected()).toBe("R T");
    expect(await page.locator(".keycap:focus").getAttribute("title")).toMatch(/^T /);

    await page.locator("#triggerSelectAllButton").click();
    expect(await page.locator("#applyTriggerButton").textContent()).toBe("Apply All");
    await page.locator("#triggerDeselectButton").click();
    expect(await selected()).toBe("");
  },
);

it.each([
  ["VE75VIRADU", "trigger"],
  ["DT61USQMHMHEPLRGB", "lighting"],
  ["OVR61", "lighting"],
])("%s, section %s: the palette of one key doesn't cover others", async (modelKey, section) => {
  const { page } = await openKeyboard(modelKey);
  const cap = (legend: string) =>
    page.locator(".keycap").filter({ visible: true, hasText: new RegExp(`^${legend}$`) });
  await page.locator(`.rail-button[data-rail-item="${section}"]`).click();
  const perKey = page.locator("#mechanicalLightModes").getByText("Per-key");
  // Clicked only where the board's section shows it. The check answers at once, without waiting.
  if (await perKey.isVisible()) await perKey.click();
  for (const chosen of ["W", "Space"]) {
    await cap(chosen).click();
    await page.locator(".key-palette:visible").waitFor();
    // A trial click fails if anything covers the key.
    for (const name of ["E", "D", "C", "L-Ctrl"]) await cap(name).click({ trial: true, timeout: 5000 });
  }
});
