/*
 * Drives the 3D view of a simulated keyboard with the mouse and follows its state through the
 * legends, which are page elements with state classes. It selects by click and by drag, presses a
 * key on the device itself, then switches to 2D and back to see that the selection is kept.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { useStudio } from "./studio";

const studio = useStudio({ draws3d: true });

/**
 * Matches only once the view has rendered and its intro has ended, so waiting for it keeps the
 * mouse steps out of the animation.
 */
const view = (page: Page) => page.locator("#keyboardRilo3d.is-render-ready:not(.is-intro-active)");
const legends = (page: Page, state: string) => page.locator(`.keyboard-3d-legend.${state}`);

it("the live keyboard can be clicked and dragged over, shows real key presses and can be turned off", async () => {
  // A small window, because the 3D view is drawn in software.
  const page = await studio.open({ size: { width: 1180, height: 760 } });
  // The handle refers to the simulated keyboard inside the page, so the test can press and release
  // its keys later.
  const keyboard = await page.evaluateHandle(() => simulator.plug("VE75VIRADU", { granted: true }));
  await view(page).waitFor();
  await expect.poll(() => page.locator("[data-3d-status]").isVisible()).toBe(false);

  const middle = async (key: string) => {
    const box = await page.locator(".keyboard-3d-legend", { hasText: new RegExp(`^${key}$`) }).boundingBox();
    if (!box) throw new Error(`${key} has no legend`);
    return [box.x + box.width / 2, box.y + box.height / 2] as const;
  };
  const selected = () => legends(page, "is-selected").allTextContents();
  await page.mouse.click(...(await middle("K")));
  await expect.poll(selected).toEqual(["K"]);
  await page.keyboard.press("Escape");
  await page.mouse.move(...(await middle("Z")));
  await page.mouse.down();
  for (const key of ["X", "C"]) await page.mouse.move(...(await middle(key)));
  await page.mouse.up();
  await expect.poll(selected).toEqual(["Z", "X", "C"]);

  // A light press, because its flash needs fewer frames to fade.
  await keyboard.evaluate((keyboard) => keyboard.press("KeyA", 0.5));
  await expect.poll(() => legends(page, "is-pressed").allTextContents()).toEqual(["A"]);
  await keyboard.evaluate((keyboard) => keyboard.release("KeyA"));
  await expect.poll(() => legends(page, "is-pressed").count()).toBe(0);

  await page.getByRole("button", { name: "2D", exact: true }).click();
  await page.locator(".keycap.is-selected").first().waitFor();
  // Switching to 2D must remove the canvas, not just hide it.
  expect(await page.locator("#keyboardRilo3d canvas").count()).toBe(0);
  await page.getByRole("button", { name: "3D", exact: true }).click();
  await view(page).waitFor();
  expect(await selected()).toEqual(["Z", "X", "C"]);
});
