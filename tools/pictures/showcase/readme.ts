import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, resolve } from "node:path";
import sharp from "sharp";
import { launchChromium } from "../../launch-chromium";
import { openStudio } from "./studio";

const FILE = resolve(import.meta.dirname, "../../../docs/studio.webp");
const WIDTH = 1600;
/** Size of the studio without the bar of simulated devices. */
const SCREEN = { width: 1440, height: 900 } as const;
/** Longest time for a step with a 3D keyboard, which a busy computer draws in software. */
const SLOWEST_MS = 180_000;

/** Takes a picture of the whole studio with a live 3D keyboard, for the README. */
export async function writeReadmePicture(address: string): Promise<void> {
  const browser = await launchChromium({ draws3d: true });
  try {
    const errors: string[] = [];
    const { page, key, choose } = await openStudio(browser, address, 0.75, (error) => errors.push(error));
    page.setDefaultTimeout(SLOWEST_MS);
    const top = (await page.locator(".simulated-panel").boundingBox())?.height ?? 0;
    await page.setViewportSize({ width: SCREEN.width, height: SCREEN.height + top });
    // In 2D, the switch is hidden but works. In 3D, a click on it would end the key's selection.
    await page.locator("#riloLegendToggle").dispatchEvent("click");
    await key("W").click();
    await choose("3D");
    await page.locator("#keyboardRilo3d.is-render-ready:not(.is-intro-active)").waitFor();
    await page.evaluate(() => {
      // On a busy computer, samples arrive so late that the page would release the key. These always count as new.
      const now = performance.now.bind(performance);
      performance.now = () => now() + 600_000;
      simulator.devices()[0]?.press("KeyW", 1.9);
    });
    await page.locator(".axis-key-value", { hasText: "1.9" }).waitFor();
    await page.waitForTimeout(3000); // the key moves down, and drawing in software is slow
    const screen = await page.screenshot({ clip: { x: 0, y: top, ...SCREEN } });
    if (errors.length) throw new Error(`The studio reported errors.\n${errors.join("\n")}`);
    const picture = await sharp(screen).resize(WIDTH).webp({ quality: 88, effort: 6 }).toBuffer();
    mkdirSync(dirname(FILE), { recursive: true });
    writeFileSync(FILE, picture);
  } finally {
    await browser.close();
  }
}
