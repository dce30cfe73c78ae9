/*
 * Turns a simulated keyboard into an Xbox controller, binds two more keys, and turns it back. The
 * page is operated like a user would do it, while the results are read from the keyboard's memory
 * as one line of text. Changing the mode makes the keyboard come back as another device, so it has
 * to be approved again before the test can go on.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import type { Memory } from "../simulator/he-keyboard/memory";
import { useStudio } from "./studio";

const studio = useStudio();

const plugIn = (page: Page) =>
  page.evaluate(async () => {
    // Removes the first device, so that index 0 means the new keyboard in the checks below.
    simulator.devices()[0]?.unplug();
    await simulator.plug("VE75VIRADU", { granted: true });
  });

async function showGamepad(page: Page): Promise<void> {
  await page.locator("body.is-studio-open .keycap").first().waitFor();
  await expect.poll(() => page.evaluate(() => document.body.dataset.gatePhase)).toBe("connected");
  // The button's name depends on the mode: "Gamepad" alone, or for example "Gamepad · Xbox
  // active". The pattern accepts both, so this works before and after the change.
  await page.getByRole("button", { name: /^Gamepad( · \w+ active)?$/ }).click();
}

/** Expects the keyboard to have this USB mode and these actions of W, P and O. */
function kept(page: Page) {
  // Returns the poll itself, so a caller adds the expected text and awaits it. A missing keyboard
  // gives no match, and polling goes on.
  return expect.poll(() =>
    page.evaluate(() => {
      const memory = simulator.devices()[0]?.memory() as Memory | undefined;
      const actions = ["KeyW", "KeyP", "KeyO"].map((code) => memory?.keys[code]?.base.join());
      return [memory?.usbMode, ...actions].join(" ");
    }),
  );
}

it("turns the keyboard into a game controller with the user's own controls, and back", async () => {
  const page = await studio.open();
  await plugIn(page);
  await showGamepad(page);
  await page.getByText("Controller mode", { exact: true }).first().click();
  await page.getByRole("radio", { name: "Xbox" }).click();

  // The browser treats the keyboard as a different device.
  const approve = page.getByRole("button", { name: "Approve USB device" });
  await approve.waitFor();
  // The old device has to be replaced by the new one before the simulator can choose it.
  await expect.poll(() => page.evaluate(() => simulator.devices()[0]?.name)).toBeDefined();
  await page.evaluate(() => simulator.choose("VE75VIRADU"));
  await approve.click();
  await page.getByRole("heading", { name: "Xbox preset installed" }).waitFor();
  // The preset gives W a controller action and leaves P and O empty, so both are free for the
  // user's own buttons.
  await kept(page).toBe("xbox 25,0,0,0 0,0,0,0 0,0,0,0");
  const focused = () => page.evaluate(() => document.activeElement?.querySelector("b")?.textContent);
  await expect.poll(focused).toBe("Xbox");

  await page.locator('.keycap[title^="P ("]').click();
  await page.getByRole("button", { name: "Button A. Space" }).click();
  await page.locator('.keycap[title^="O ("]').click();
  await page.getByRole("button", { name: "Button B. E" }).click();
  // P and O now have Button A and Button B, which differ in the second number, 10 and 11. W keeps
  // its action.
  await kept(page).toBe("xbox 25,0,0,0 25,10,0,0 25,11,0,0");
  await page.reload();
  await showGamepad(page);
  expect(await page.getByRole("button", { name: "Button A. P · Space" }).isVisible()).toBe(true);

  await page.locator("#axisBars button", { hasText: "Gamepad: On" }).click();
  await page.getByRole("heading", { name: "Keyboard mode restored" }).waitFor();
  // All three keys type again, so the user's controller buttons are gone from P and O.
  await kept(page).toBe("keyboard 0,26,0,0 0,19,0,0 0,18,0,0");
  // Counting doesn't wait, so the message has to disappear first.
  await page.getByRole("heading", { name: "Keyboard mode restored" }).waitFor({ state: "hidden" });
  expect(await page.getByRole("radio").count()).toBe(0);
});
