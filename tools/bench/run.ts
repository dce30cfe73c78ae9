/*
 * Takes one measure after another and prints its value beside its limit. Two servers, with and
 * without simulated devices, and one browser serve them all, and are closed even if a measure
 * throws.
 */
import { launchChromium } from "../launch-chromium";
import { serveStudio } from "../serve/studio.mjs";
import { type Bench, MEASURES } from "./measures";

const own = await serveStudio();
const simulated = await serveStudio({ simulated: true });
const browser = await launchChromium();

const bench: Bench = {
  async open(use, options = {}) {
    // A new context shares no cache or storage with earlier ones, so each page is a first visit.
    const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
    try {
      const page = await context.newPage();
      await page.goto((options.simulated ? simulated.url : own.url) + (options.path ?? "/"));
      return await use(page);
    } finally {
      await context.close();
    }
  },
};

try {
  for (const { name, unit, limit, take } of MEASURES) {
    const value = await take(bench);
    const cells = [
      name.padEnd(46),
      `${round(value)} ${unit}`.padStart(12),
      `limit ${limit} ${unit}`.padStart(16),
    ];
    // Ends with the share of the limit: 25 of 50 gives 0.50. A value above 1.00 is only printed
    // and doesn't stop the run.
    console.log(`${cells.join("")}  ${(value / limit).toFixed(2)}`);
  }
} finally {
  await browser.close();
  await own.close();
  await simulated.close();
}
// The keyboards' connections keep listening, as they do in a page.
process.exit();

function round(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toFixed(1);
}
