import type { Browser, Locator, Page } from "playwright";

/** The running studio with a keyboard that has just connected. The functions use it like a user. */
export interface Studio {
  readonly page: Page;
  /** Scale of the picture on the card, compared to the studio's page. */
  readonly zoom: number;
  readonly board: Locator;
  key(name: string): Locator;
  /** Clicks the button with this name. */
  choose(button: string): Promise<void>;
  select(...keys: string[]): Promise<void>;
  deselect(): Promise<void>;
}

export const KEYBOARD = "VE75VIRADU";

/** Opens the studio. Pictures have two pixels for each pixel of the card. Errors on the page are passed to `report`. */
export async function openStudio(
  browser: Browser,
  address: string,
  zoom: number,
  report: (error: string) => void,
): Promise<Studio> {
  const page = await browser.newPage({
    viewport: { width: 1440, height: 900 },
    deviceScaleFactor: 2 * zoom,
    reducedMotion: "reduce",
    locale: "en-US",
  });
  page.on("pageerror", ({ message }) => report(message));
  page.on("console", (entry) => entry.type() === "error" && report(entry.text()));
  await page.goto(address);
  await page.evaluate(async (model) => {
    for (const device of simulator.devices()) device.unplug();
    await simulator.plug(model, { granted: true });
  }, KEYBOARD);
  await page.locator("#activityLog", { hasText: "Live depth ready" }).waitFor();

  const board = page.locator(".keyboard-layer");
  const key = (name: string) => page.locator(`.keycap[title^="${name} ("]`);
  const choose = (button: string) => page.getByRole("button", { name: button, exact: true }).click();
  const deselect = () => board.click({ position: { x: 6, y: 6 } });
  await choose("2D");
  return {
    page,
    zoom,
    board,
    key,
    choose,
    deselect,
    async select(...keys) {
      await deselect();
      // While Shift is held, palettes don't cover the next key.
      await page.keyboard.down("Shift");
      for (const name of keys) await key(name).click();
      await page.keyboard.up("Shift");
    },
  };
}
