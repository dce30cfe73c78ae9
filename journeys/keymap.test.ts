/*
 * Checks that changed keys reach the keyboard's memory and are found there again after a reload, a
 * replug or a change of tab. The tests act on the key map section and compare two views: the
 * legends on the page and the bytes in the simulated device, which are polled because a write may
 * finish later than the click that causes it. Opening the section waits for a finished connection
 * first, so the same helper also leads back in after an interruption.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import type { Memory } from "../simulator/he-keyboard/memory";
import { plug, plugInstead } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

const BOARDS = [
  ["VE75VIRADU", ""],
  ["DT61USQMHMHEARGB", "VO61USQMJDLHEARGB"],
  // A board may have the other model's firmware, which stores its keys in other places.
  ["DT61USQMHMHEPLRGB", "VO61USQMJDLHEARGB"],
] as const;

const cap = (page: Page, name: string) => page.locator(`.keycap[title^="${name} ("]`);
const apply = (page: Page) => page.locator('[data-remap-action="apply"]');
const layer = (page: Page, name: "default" | "fn") => page.locator(`[data-remap-layer="${name}"]`).click();
const cleanUp = (page: Page) => page.locator("#cleanupModeToggle");

/** Plugs in a keyboard and opens its key map section. */
async function openKeymap(modelKey = "VE75VIRADU", firmware = ""): Promise<Page> {
  const page = await studio.open();
  await plugInstead(page, modelKey, { firmware });
  await showKeymap(page);
  return page;
}

async function showKeymap(page: Page): Promise<void> {
  await page.locator("body.is-studio-open .keycap").first().waitFor();
  await expect.poll(() => page.evaluate(() => document.body.dataset.gatePhase)).toBe("connected");
  await page.getByRole("button", { name: "Key mapping" }).click();
}

/** Expects what the keyboard itself has stored for a key: the bytes of the Base layer, then those of the Fn layer. */
function stored(page: Page, code: string) {
  // The poll is returned without a matcher, so a caller must add one and await it.
  return expect.poll(
    () =>
      page.evaluate((key) => {
        const memory = simulator.devices()[0]?.memory() as Memory | undefined;
        // An array turns into text joined by commas: base 0,0,0,0 and fn 0,43,0,0 give "0,0,0,0
        // 0,43,0,0". Without a device the text is "undefined undefined", which fits no
        // expectation.
        return `${memory?.keys[key]?.base} ${memory?.keys[key]?.fn}`;
      }, code),
    { message: code },
  );
}

it.each(BOARDS)("%s with firmware %s: remapped keys are there after a replug", async (modelKey, firmware) => {
  const page = await openKeymap(modelKey, firmware);
  await cap(page, "R-Shift").click();
  await page.getByRole("tab", { name: "Special" }).click();
  await page.getByRole("button", { name: "Calculator", exact: true }).click();
  await apply(page).click();
  await layer(page, "fn");
  // Make the changes one after another, without waiting for the keyboard.
  for (const [key, action] of [
    ["W", "Esc"],
    ["A", "Tab"],
    ["S", "Space"],
    ["D", "Enter"],
    ["R-Alt", "Tab"],
  ] as const) {
    await cap(page, key).click();
    await page.locator("#axisBars button", { hasText: action }).click();
  }
  // R-Alt is the last key changed, so the test waits for its bytes before it looks at the page and
  // pulls the cable.
  await stored(page, "AltRight").toBe("0,0,0,0 0,43,0,0");
  const legends = () => page.locator(".keycap.is-remapped > .keycap-label").allTextContents();
  // Sorted, because the legends come in page order. Only the layer in view counts, so Calc isn't
  // among them.
  expect((await legends()).sort()).toEqual(["Enter", "Esc", "Space", "Tab", "Tab"]);

  await page.evaluate(() => simulator.devices()[0]?.unplug());
  await page.locator("#connectGate").waitFor();
  await plug(page, modelKey, { firmware });
  await showKeymap(page);
  expect((await legends()).sort()).toEqual(["Enter", "Esc", "Space", "Tab", "Tab"]);
  await layer(page, "default");
  expect(await legends()).toEqual(["Calc"]);
  // The first four bytes belong to the Base layer. R-Shift was changed there, the other keys only
  // on Fn.
  for (const [code, bytes] of Object.entries({
    ShiftRight: "7,50,0,0 0,0,0,0",
    KeyW: "0,0,0,0 0,41,0,0",
    KeyA: "0,0,0,0 0,43,0,0",
    KeyS: "0,0,0,0 0,44,0,0",
    KeyD: "0,0,0,0 0,40,0,0",
  })) {
    await stored(page, code).toBe(bytes);
  }
  await cap(page, "Calculator").click();
  await page.locator('[data-remap-action="reset"]').click();
  await expect.poll(legends).toEqual([]);
  // After a reset the Base bytes are 0,229,0,0, not the zeros of a key that was never changed
  // there, such as W.
  await stored(page, "ShiftRight").toBe("0,229,0,0 0,0,0,0");
});

it("works without a mouse: select, type, Enter, Enter, next key", async () => {
  const page = await openKeymap();
  await cap(page, "Q").focus();
  await page.keyboard.press("Enter");
  // No click or focus call comes before the typing: Enter on the key must have moved the focus to
  // the search.
  await page.keyboard.type("vol");
  const options = page.getByRole("option");
  expect(await options.allInnerTexts()).toEqual([
    expect.stringContaining("Volume Up"),
    expect.stringContaining("Volume Down"),
    expect.stringContaining("Mute"),
  ]);
  // The arrow and the first Enter pick an action, the second Enter applies it, and the last two
  // keys move on to W and select it.
  for (const key of ["ArrowUp", "Enter", "Enter", "ArrowRight", "Enter"]) await page.keyboard.press(key);
  await stored(page, "KeyQ").toBe("7,18,0,0 0,0,0,0");

  // The first Escape leaves the search, and the second one deselects the key.
  await page.keyboard.type("zzz");
  expect(await page.locator("#remapCommandSuggestions").innerText()).toContain("No matching actions");
  await page.keyboard.press("Escape");
  expect(await cap(page, "W").getAttribute("aria-pressed")).toBe("true");
  await page.keyboard.press("Escape");
  expect(await page.locator("#selectedCount").innerText()).toBe("0 keys selected");
});

it("accepts a slow click on an action while the search is open", async () => {
  const page = await openKeymap();
  await cap(page, "Q").click();
  await page.locator("#remapCommandSearch").fill("mou");
  // The button is held for 300 ms, so whatever the press itself sets off, such as the search
  // losing focus, happens before the click completes.
  await page.getByRole("button", { name: "Mouse Left", exact: true }).click({ delay: 300 });
  expect(await page.locator("#remapCommandSearch").inputValue()).toBe("Mouse Left");
  await apply(page).click();
  await stored(page, "KeyQ").toBe("12,1,0,0 0,0,0,0");
});

it("restores paused keys with the switch, after a reload, after a pulled cable, and from another tab", async () => {
  const page = await openKeymap();
  await cap(page, "Q").click();
  await page.locator("#axisBars button", { hasText: "Tab" }).click();
  await stored(page, "KeyQ").toBe("0,43,0,0 0,0,0,0");
  const pause = async (tab: Page) => {
    await cleanUp(tab).click();
    await expect.poll(() => cleanUp(tab).getAttribute("aria-pressed")).toBe("true");
    // While paused, both layers of the key hold 1,0,0,0 instead of Tab.
    await stored(tab, "KeyQ").toBe("1,0,0,0 1,0,0,0");
  };
  const resumed = async (tab: Page) => {
    await stored(tab, "KeyQ").toBe("0,43,0,0 0,0,0,0");
    await expect.poll(() => tab.locator("#cleanupModeStatus").isVisible()).toBe(false);
    await showKeymap(tab);
    expect(await tab.locator(".keycap.is-remapped").allInnerTexts()).toEqual(["Tab"]);
  };

  await pause(page);
  await page.getByRole("button", { name: "Lighting" }).click({ force: true });
  expect(await page.locator("#remapPalette").isVisible()).toBe(false);
  expect(await page.locator("#keyGroups").isVisible()).toBe(true);
  await cleanUp(page).click();
  await resumed(page);

  await pause(page);
  await page.reload();
  await resumed(page);

  await pause(page);
  await page.evaluate(() => simulator.devices()[0]?.unplug());
  await expect.poll(() => page.locator("#gateStatus").textContent()).toContain("restore the saved mappings");
  await plug(page, "VE75VIRADU");
  await resumed(page);

  // A page of the same context shares the browser storage, so it can take over the paused keys
  // once the first tab is closed.
  const other = await page.context().newPage();
  await other.goto(studio.url);
  await expect.poll(() => other.locator("#gateStatus").textContent()).toContain("Close the other");
  await pause(page);
  // The first tab closes while its keys are still paused, so the restoring is left to the other
  // one.
  await page.close();
  await other.reload();
  await resumed(other);
});
