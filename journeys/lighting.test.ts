/*
 * Sets a lighting effect and paints keys on two color layers, then expects the colors again after
 * a reload and after a new connection. The color shown on a keycap is put beside the two stored
 * ones, so one comparison tells both that a layer was written and that the other was left alone.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import type { Memory } from "../simulator/he-keyboard/memory";
import { useStudio } from "./studio";

const studio = useStudio();

/**
 * Pulls the first device, if there is one, before it plugs in the model, so a later call acts as a
 * pulled and returned cable.
 */
const plugIn = (page: Page) =>
  page.evaluate(async () => {
    simulator.devices()[0]?.unplug();
    await simulator.plug("VE75VIRADU", { granted: true });
  });

const cap = (page: Page, name: string) => page.locator(`.keycap[title^="${name} ("]`);
const choose = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

async function showLighting(page: Page): Promise<void> {
  await page.locator("body.is-studio-open .keycap").first().waitFor();
  await expect.poll(() => page.evaluate(() => document.body.dataset.gatePhase)).toBe("connected");
  await page.getByRole("button", { name: "Lighting", exact: true }).click();
}

async function paint(page: Page, names: readonly string[], color: string): Promise<void> {
  for (const [place, name] of names.entries()) {
    const box = await cap(page, name).boundingBox();
    if (!box) throw new Error(`${name} is not on screen`);
    await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2, { steps: 4 });
    // The button goes down only when the pointer is on the first key; the further moves then drag
    // across the rest.
    if (place === 0) await page.mouse.down();
  }
  await page.mouse.up();
  await choose(page, `Use ${color}`);
  // The label depends on the number of keys: one or several.
  await page.getByRole("button", { name: /^Apply keys?$/ }).click();
  await page.keyboard.press("Escape");
}

/** Returns the color of a keycap and the two that the keyboard has stored for it. */
async function colors(page: Page, name: string, code: string) {
  const shown = await cap(page, name)
    .locator(".paint")
    .evaluate(({ style }) => style.backgroundColor);
  const kept = await page.evaluate((key) => {
    const memory = simulator.devices()[0]?.memory() as Memory | undefined;
    // Written with a comma and a space, as the browser gives a style's color, so both kinds
    // compare as equal text.
    return memory?.keys[key]?.colors.map((color) => `rgb(${color.join(", ")})`) ?? [];
  }, code);
  return [shown, ...kept];
}

it("stores lighting and two layers of key colors, which survive a reload and a pulled cable", async () => {
  const page = await studio.open();
  await plugIn(page);
  await showLighting(page);
  await choose(page, "Stars");
  await page.locator("#lightBrightness").focus();
  await page.keyboard.press("Home");
  // Home goes to the lowest value and one step right makes it 1, whatever it was before.
  await page.keyboard.press("ArrowRight");
  await choose(page, "Gather");
  const lighting = () =>
    page.evaluate(() => (simulator.devices()[0]?.memory() as Memory | undefined)?.lighting);
  await expect.poll(lighting).toMatchObject({ effect: 9, brightness: 1, direction: 5 });

  const [purple, blue] = ["rgb(124, 60, 255)", "rgb(74, 163, 255)"];
  await paint(page, ["W", "S", "A"], "#7c3cff");
  await page.getByText("Read and write per-key RGB").click();
  await choose(page, "Layer 2");
  await expect.poll(() => colors(page, "W", "KeyW")).toEqual(["rgb(0, 255, 0)", purple, "rgb(0, 255, 0)"]);
  // Only Layer 2 changes: W keeps purple on Layer 1, and the keycap follows the layer in view.
  await paint(page, ["W"], "#4aa3ff");
  await expect.poll(() => colors(page, "W", "KeyW")).toEqual([blue, purple, blue]);

  await page.reload();
  await showLighting(page);
  expect(await colors(page, "W", "KeyW")).toEqual([blue, purple, blue]);
  await plugIn(page);
  await showLighting(page);
  expect(await page.locator("#lightModes .is-active").textContent()).toBe("Custom");
  await page.getByText("Read and write per-key RGB").click();
  await choose(page, "Layer 1");
  // S was painted on Layer 1 only, so its second stored color is not purple.
  await expect.poll(() => colors(page, "S", "KeyS")).toEqual([purple, purple, "rgb(0, 255, 255)"]);
});
