/*
 * Walks through a keyboard's settings as a user would: it binds keys, adds SOCD rules and sets
 * Game Lock, then pulls the cable and expects to find them again. Further tests repeat parts of
 * this without a mouse and with an exported file. The steps find their controls by name or label,
 * while the simulator's memory shows what the device holds. Many steps wait for a changed keycap
 * or text, which keeps the next one from starting too early.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { chooseOption, plug } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

/** Plugs in a board with the firmware of the other model, which has different slots. */
const plugBoard = (page: Page) => plug(page, "DT61USQMHMHEPLRGB", { firmware: "VO61USQMJDLHEARGB" });

function hands(page: Page) {
  const panel = page.locator(".panel.is-visible");
  const button = (name: string) => panel.getByRole("button", { name, exact: true });
  return {
    panel,
    button,
    section: (name: string) => page.getByRole("button", { name, exact: true }).click(),
    cap: (name: string) => page.locator(`.keycap[title^="${name} ("]`),
    // Finds a drawer by the exact text of its heading, since the text inside it may contain the
    // same word.
    drawer: (name: string) =>
      panel.locator("details", { has: page.locator(`summary > span:text-is("${name}")`) }),
    choose: (field: string, option: string) => chooseOption(panel, field, option),
  };
}

it("a keyboard has all its settings after its cable was pulled", async () => {
  const page = await studio.open();
  await plugBoard(page);
  const { panel, button, section, cap, drawer, choose } = hands(page);
  await cap("Q").waitFor();

  await section("Key mapping");
  await cap("R-Shift").click();
  await drawer("Combo").locator("summary").click();
  await choose("Modifier 2", "L-Shift");
  await button("Apply Combo to Selected").click();
  await cap("L-Ctrl+L-Shift+C").waitFor();
  await drawer("Combo").locator("summary").click();

  await cap("Q").click();
  await drawer("Macro").locator("summary").click();
  await drawer("Macro").getByLabel("Hold ms").fill("250");
  await button("Bind Macro").click();
  await cap("Macro S").waitFor();
  await drawer("Macro").locator("summary").click();

  await cap("Tab").click();
  await drawer("Mod-Tap").locator("summary").click();
  await choose("Hold", "L-Alt");
  await button("Bind Mod-Tap").click();
  await cap("MT #0").waitFor();

  await section("SOCD");
  await panel.getByRole("switch").click();
  // The rules fill slots 0, 1 and 2 in this order; the steps below rely on these numbers.
  for (const [key1, key2] of [
    ["W", "S"],
    ["A", "D"],
    ["Left", "Right"],
  ] as const) {
    await button("New rule").click();
    await choose("Key 1", key1);
    await choose("Key 2", key2);
    await button("Save new rule").click();
    await panel.getByText(`${key1} / ${key2}`).waitFor();
  }
  // Deleting slot 0 leaves 2 of 20 in use. The other rules keep their slots, so A / D is still
  // edited as slot 1.
  await panel.getByRole("button", { name: "Delete SOCD slot 0" }).click();
  await panel.getByText("2/20 slots").waitFor();
  await panel.getByRole("button", { name: "Edit SOCD slot 1" }).click();
  await button("Key 2 wins").click();
  await button("Update rule").click();

  await section("Performance");
  await drawer("Game Lock").locator("summary").click();
  await page.evaluate(() => simulator.devices().at(-1)?.press("KeyFn+MetaLeft"));
  await panel.getByText("Game Lock active").waitFor();
  await page.evaluate(() => simulator.devices().at(-1)?.release("KeyFn+MetaLeft"));
  for (const rule of ["Block Alt and Tab", "Block Shift and Tab", "Limit input to 6 keys"]) {
    await panel.getByRole("switch", { name: new RegExp(`^${rule}`) }).click();
  }
  // Reads the rules from the device itself; the state of the switches alone wouldn't show that
  // they were stored.
  const stored = () =>
    page.evaluate(() => (simulator.devices().at(-1)?.memory() as { gameLock: object } | undefined)?.gameLock);
  await expect
    .poll(stored)
    .toEqual({ win: false, altTab: true, altF4: false, shiftTab: true, sixKeys: true });

  await page.evaluate(() => simulator.devices().at(-1)?.unplug());
  // Waiting for the connect gate makes sure the page has noticed the loss before the board is
  // plugged in again.
  await page.locator("#connectGate").waitFor();
  await plugBoard(page);
  for (const name of ["L-Ctrl+L-Shift+C", "Macro S", "MT #0"]) await cap(name).waitFor();
  await section("SOCD");
  const pairs = await page.locator("#socdList [data-socd-select]").allInnerTexts();
  // Line breaks and runs of spaces become one space, so the layout of a row doesn't matter. The
  // numbers start at 1 because slot 0 stayed empty.
  expect(pairs.map((text) => text.replace(/\s+/g, " "))).toEqual([
    "#1 A / D Key 2 wins",
    "#2 Left / Right Last wins",
  ]);
  await section("Performance");
  // Game Lock is off again, but its rules are still there.
  await panel.getByText("Off · Fn + Win").waitFor();
  // Only the three rules switched on above may be checked, so a rule that came on by itself fails
  // the test as well.
  const on = panel.locator(".game-lock :checked");
  expect(await on.evaluateAll((switches) => switches.map(({ id }) => id))).toEqual([
    "lockAltTabToggle",
    "lockShiftTabToggle",
    "sixKeyToggle",
  ]);
  expect(await page.evaluate(() => simulator.devices().at(-1)?.violations())).toEqual([]);
});

it("without a mouse, the focus stays on the pressed control, and returns to the key when its palette is closed", async () => {
  const page = await studio.open();
  await plugBoard(page);
  const { section, cap, drawer } = hands(page);
  // Gives the id of the focused element, or its text if it has no id. The keycap of W is reported
  // by its text, "W".
  const focused = () =>
    page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await section("Key mapping");
  await cap("Q").press("Enter");
  await drawer("Combo").locator("summary").press("Enter");
  // Passes an open list of keys.
  await press("Tab", "Enter", "Tab", "Tab", "Tab", "Enter");
  await cap("L-Ctrl+C").waitFor();
  await expect.poll(focused).toBe("applyComboButton");

  await section("SOCD");
  await page.getByRole("switch", { name: "SOCD enabled" }).press("Space");
  await page.getByText("Resolver enabled").waitFor();
  await expect.poll(focused).toBe("socdPowerToggle");

  await section("Lighting");
  await cap("W").press("Enter");
  // Escape is pressed on a button inside the palette, which is then hidden, so the focus has to be
  // handed back to W.
  await page.getByRole("button", { name: "Use #4aa3ff" }).press("Escape");
  expect([await focused(), await page.locator("#lightingPalette").isVisible()]).toEqual(["W", false]);
});

it("a file with all settings can be loaded several times", async () => {
  const page = await studio.open({ size: { width: 1100, height: 700 } });
  await plugBoard(page);
  const { panel, button, section, cap, drawer } = hands(page);
  const logged = (message: string) => page.locator("#activityLog", { hasText: message }).waitFor();
  // The first click only changes the button's text to a question; the second one confirms.
  async function removePairs(): Promise<void> {
    await page.locator(".axis-shortcut", { hasText: "Clear" }).click();
    await page.locator(".axis-shortcut", { hasText: "Delete all rules?" }).click();
  }
  await cap("Q").waitFor();
  await section("SOCD");
  await page.locator(".axis-shortcut", { hasText: "WASD" }).click();
  await logged("SOCD synced");

  await section("Performance");
  await drawer("Hardware profile").locator("summary").click();
  // Runs in the page. True if the bottom edge of the element lies above the bottom of the window,
  // here 700 pixels high.
  const isInSight = (element: Element) => element.getBoundingClientRect().bottom < innerHeight;
  await expect.poll(() => button("Export .bin").evaluate(isInSight)).toBe(true);
  await panel.getByLabel("Password").fill("secret");
  await panel.getByLabel("Encrypt export").click();
  // Starts waiting before the click, since a download that began earlier would be missed.
  const [file] = await Promise.all([page.waitForEvent("download"), button("Export .bin").click()]);
  expect(file.suggestedFilename()).toBe("dt61usqmhmheargb-hardware-profile.bin");
  const path = await file.path();

  // A wrong password must leave the emptied list at 0; the right one brings back the one rule
  // saved in the file. The pairs are removed each time, so the count can only come from the
  // import.
  for (const [password, message, pairs] of [
    ["guess", "The password is wrong.", "0/20 slots"],
    ["secret", "Switch axis read synced", "1/20 slots"],
  ] as const) {
    await section("SOCD");
    await removePairs();
    await panel.getByText("0/20 slots").waitFor();
    await section("Performance");
    await panel.getByLabel("Password").fill(password);
    await panel.getByLabel("Import .bin").setInputFiles(path);
    await logged(message);
    await section("SOCD");
    await panel.getByText(pairs).waitFor();
  }
});
