/*
 * Builds the studio, serves it with simulated devices, and photographs it in Chromium, with one
 * lossless WebP for each entry of SCREENS. Each name gets a fresh page, which `show` brings into
 * the wanted state before the area of its frame is cut out. The pages share one browser and one
 * server, and both are closed even when a picture fails.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import type { Browser, Page, PageScreenshotOptions } from "playwright";
import sharp from "sharp";
import {
  FEATURE_PICTURE_SIZE,
  type FeaturePicture,
  featurePicture,
} from "../../../renderer/markup/feature-cards";
import { buildStudio } from "../../builds.mjs";
import { launchChromium } from "../../launch-chromium";
import { serveStudio } from "../../serve/studio.mjs";
import { writeReadmePicture } from "./readme";
import { type Frame, SCREENS } from "./screens";
import { openStudio, type Studio } from "./studio";

const PUBLIC = resolve(import.meta.dirname, "../../../renderer/public");
const MOST_BYTES = 60_000;

/** Takes pictures of the studio's screens for the landing page and the README. */
export async function writeShowcase(): Promise<void> {
  await buildStudio();
  const server = await serveStudio({ simulated: true });
  const browser = await launchChromium();
  try {
    await writeReadmePicture(server.url);
    for (const name of Object.keys(SCREENS) as FeaturePicture[]) {
      const file = join(PUBLIC, featurePicture(name));
      const picture = await photograph(browser, server.url, name);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, picture);
    }
  } finally {
    await browser.close();
    await server.close();
  }
}

async function photograph(browser: Browser, address: string, name: FeaturePicture): Promise<Buffer> {
  const { zoom, show } = SCREENS[name];
  const errors: string[] = [];
  const studio = await openStudio(browser, address, zoom, (error) => errors.push(error));
  const frame = await show(studio);
  const picture = await cutOut(studio, frame);
  await studio.page.close();
  // Checked after the screenshot, so that errors during `show` and the cutting count too. The
  // caller writes the file only after this function returns, so a failure leaves an existing
  // picture untouched.
  if (errors.length) throw new Error(`The studio reported errors for "${name}".\n${errors.join("\n")}`);
  if (picture.length > MOST_BYTES) throw new Error(`"${name}" takes ${picture.length} bytes.`);
  return picture;
}

async function cutOut({ page, zoom }: Studio, { left, bottom }: Frame): Promise<Buffer> {
  const { width, height } = FEATURE_PICTURE_SIZE;
  // Dividing by `zoom` turns card pixels into page pixels. With a height of 300 and a zoom of 1.5,
  // the frame is 200 page pixels high, so a bottom of 700 gives a top of 500.
  const top = bottom - height / zoom;
  // Screenshots start and end at whole pixels of the page.
  const [x, y] = [Math.floor(left), Math.floor(top)];
  // The extra pixel makes up for rounding down. A frame from 10.6 with a width of 200 ends at
  // 210.6, but a clip of 200 from 10 would end at 210. The extraction then removes the surplus in
  // device pixels: at zoom 1.5, the offset of 0.6 becomes 1.8, rounded to 2.
  const clip = { x, y, width: Math.ceil(width / zoom) + 1, height: Math.ceil(height / zoom) + 1 };
  return sharp(await still(page, clip))
    .extract({
      left: Math.round((left - x) * 2 * zoom),
      top: Math.round((top - y) * 2 * zoom),
      width: 2 * width,
      height: 2 * height,
    })
    .webp({ lossless: true, effort: 6 })
    .toBuffer();
}

/** Returns a screenshot as soon as nothing in it changes anymore. */
async function still(page: Page, clip: PageScreenshotOptions["clip"]): Promise<Buffer> {
  // Keeps hover styles under the last click, and below the focus ring of a button, out of the
  // picture.
  await page.mouse.move(0, 0);
  await page.evaluate(() => {
    const { activeElement, documentElement } = document;
    if (activeElement instanceof HTMLButtonElement) activeElement.blur();
    // The picture is on a card and must have the same background.
    for (const ground of ["--ground", "--plane"]) documentElement.style.setProperty(ground, "var(--card)");
  });
  let last = await page.screenshot({ clip });
  for (let tries = 0; tries < 30; tries++) {
    const next = await page.screenshot({ clip });
    // Two identical screenshots in a row count as still. After 31 without such a pair, the error
    // below ends the run.
    if (next.equals(last)) return next;
    last = next;
  }
  throw new Error("The page never stopped changing.");
}
