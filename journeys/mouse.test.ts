/*
 * Drives the page with a simulated mouse and compares bytes of the mouse's memory before and after
 * changes. `hands` bundles the locators and actions for one page, and its `held` reads the ranges
 * in `STORE` out of the simulator. The test takes three snapshots: factory settings, the first
 * profile and its changed copy. Later steps compare the memory with these snapshots, so a step
 * that moves to the other side of a snapshot changes what is proved.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { chooseOption, plug, unplugAll } from "./desk";
import { addSecondProfile, chooseProfile } from "./profile-menu";
import { useStudio } from "./studio";

const MODEL = "PB318";
const studio = useStudio();

/** Positions in the mouse's memory. */
const STORE = {
  rate: [0, 1],
  stage: [4, 1],
  secondStage: [16, 4],
  back: [0x60 + 4 * 3, 3],
  macro: [0x300 + 384 * 4, 43],
} as const;

/**
 * The locators are lazy: they search the page anew at each use, so the result stays usable while
 * sections change and the mouse is unplugged.
 */
function hands(page: Page) {
  const panel = page.locator("[data-mouse-panel]:visible");
  const status = page.locator("#tormakMouseActionStatus");
  return {
    panel,
    status,
    section: (name: string) => page.locator(`[data-rail-item="${name}"]`).click(),
    saved: (label: string) => status.getByText(`${label} · saved and read back`).waitFor(),
    connected: () => status.getByText("connected · settings verified").waitFor(),
    choose: (field: string, option: string) => chooseOption(panel, field, option),
    plug: () => plug(page, MODEL),
    unplug: () => unplugAll(page),
    held: () =>
      page.evaluate((store) => {
        // The device plugged last counts. Without one, the bytes are an empty list and each range
        // is empty too, so a poll simply goes on until the mouse is back.
        const memory = simulator.devices().at(-1)?.memory() as { stores: Uint8Array[] } | undefined;
        const bytes = Array.from(memory?.stores[0] ?? []);
        // Each pair is a start and a length: `secondStage` takes bytes 16 to 19, and `back` starts
        // at 0x60 + 12 = 108 and takes bytes 108 to 110.
        const entries = Object.entries(store).map(([name, [start, length]]) => [
          name,
          bytes.slice(start, start + length),
        ]);
        return Object.fromEntries(entries) as Record<keyof typeof store, number[]>;
      }, STORE),
  };
}

it("settings are on the mouse at once, and in the profile that was active", async () => {
  const page = await studio.open();
  const { panel, status, section, saved, connected, choose, plug, unplug, held } = hands(page);
  await page.waitForFunction(() => simulator.devices().length > 0);
  await unplug();
  // The empty `then` makes the promise resolve to undefined, so nothing has to be serialized on
  // its way out of the page.
  await page.evaluate((model) => simulator.plug(model).then(() => {}), MODEL);
  await page.evaluate((model) => simulator.choose(model), MODEL);
  await page.locator("#gateConnectButton").click();
  await connected();
  const factory = await held();

  await section("buttons");
  await choose("Back side button", "Polling switch");
  await saved("Back side button assignment");
  await choose("Physical button", "Forward side button");
  await choose("Action type", "Macro");
  await panel.getByLabel("Macro name").fill("Hello");
  await panel.getByRole("button", { name: "Add event" }).click();
  // The new event is on screen, not below the buttons that save it.
  const isOnScreen = (event: Element) => {
    const { x, y, width, height } = event.getBoundingClientRect();
    // `elementFromPoint` returns the topmost element at the row's center, or null outside the
    // window. `contains` accepts the row itself and its children, and is false for null, so both a
    // covered row and one below the edge fail.
    return event.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  await expect.poll(() => panel.locator(".tormak-context-row").evaluate(isOnScreen)).toBe(true);
  await panel.getByRole("button", { name: "Save to mouse" }).click();
  await saved("Advanced button action");

  await section("dpi");
  await panel.getByLabel("DPI stage 2 X axis").fill("1250");
  await panel.getByLabel("DPI stage 2 X axis").press("Enter");
  await saved("DPI stage 2");

  await section("polling");
  await panel.getByRole("button", { name: "2K" }).click();
  await saved("Polling rate");
  const own = await held();
  for (const name of Object.keys(STORE) as (keyof typeof STORE)[]) {
    // No step has picked another active stage yet, so `stage` may still equal its factory value.
    // The name is part of the compared pair so that a failure tells which setting is meant.
    if (name !== "stage") expect([name, own[name]]).not.toEqual([name, factory[name]]);
  }

  // The second profile starts as a copy of this one and is changed separately.
  await addSecondProfile(page);
  await section("buttons");
  await choose("Forward side button", "Disabled");
  await saved("Forward side button assignment");
  await section("dpi");
  // Without `exact`, the name "1" would match other buttons that merely contain this digit.
  await panel.getByRole("button", { name: "1", exact: true }).click();
  await saved("Active DPI stage");
  const other = await held();

  await chooseProfile(page, "Default profile");
  // `chooseProfile` waits for the label, not for the mouse, so the memory is polled.
  await expect.poll(held).toEqual(own);
  await chooseProfile(page, "Profile 2");
  await expect.poll(held).toEqual(other);
  await chooseProfile(page, "Default profile");

  // The page stays open, and the mouse returns with factory settings.
  await unplug();
  await status.getByText("disconnected").waitFor();
  // The reset comes while no mouse is connected. If `own` is found after plugging in, the page
  // must have written the active profile back.
  await page.evaluate(() => simulator.reset());
  await plug();
  await expect.poll(held).toEqual(own);
  // With no device this would be undefined, which fails as well.
  expect(await page.evaluate(() => simulator.devices().at(-1)?.violations())).toEqual([]);
});
