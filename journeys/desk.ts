import type { Locator, Page } from "playwright";
import type { PlugOptions } from "../simulator/firmware";

/** Actions of a user with simulated devices. */

export function unplugAll(page: Page): Promise<void> {
  return page.evaluate(() => {
    for (const device of simulator.devices()) device.unplug();
  });
}

/** Plugs in a device that the studio was allowed to use before. */
export function plug(page: Page, modelKey: string, options: PlugOptions = {}): Promise<void> {
  return page.evaluate(
    async ([model, options]) => {
      await simulator.plug(model, { granted: true, ...options });
    },
    [modelKey, options] as const,
  );
}

/** Replaces all devices. The page starts with one, so this waits for it. */
export async function plugInstead(page: Page, modelKey: string, options?: PlugOptions): Promise<void> {
  await page.waitForFunction(() => simulator.devices().length > 0);
  await unplugAll(page);
  await plug(page, modelKey, options);
}

export async function chooseOption(panel: Locator, field: string, option: string): Promise<void> {
  await panel.getByRole("button", { name: new RegExp(`^${field}: `) }).click();
  await panel.page().getByRole("option", { name: option, exact: true }).click();
}

/** Waits for an entry in the activity log. */
export const log = (page: Page, text: string | RegExp) =>
  page.locator("#activityLog", { hasText: text }).waitFor();

/** Returns the depth at which the keyboard itself reports A as pressed. */
export const actuation = (page: Page) =>
  page.evaluate(() => {
    const memory = simulator.devices()[0]?.memory() as
      | { keys: Record<string, { trigger: { actuation: number } }> }
      | undefined;
    return memory?.keys.KeyA?.trigger.actuation;
  });
