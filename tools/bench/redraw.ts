/*
 * Measures how long a simulated keyboard takes to redraw when its whole selection changes. The
 * rounds run inside the page, so that the time holds no traffic between this process and the
 * browser.
 */
import type { Bench } from "./measures";

const ROUNDS = 240;

/**
 * Returns the shortest time from the click that selects or deselects all keys to a page that is ready to be painted.
 */
export function boardRedraw({ open }: Bench): Promise<number> {
  return open(
    async (page) => {
      await page.evaluate(() => simulator.plug("VE75VIRADU", { granted: true }));
      await page.locator("body.is-studio-open #triggerSelectAllButton:enabled").waitFor();
      return page.evaluate(async (rounds) => {
        const buttons = ["triggerSelectAllButton", "triggerDeselectButton"].map((id) =>
          document.getElementById(id),
        );
        const times: number[] = [];
        for (let round = 0; round < rounds; round++) {
          await new Promise(requestAnimationFrame);
          const start = performance.now();
          buttons[round % 2]?.click();
          // Asking for a size makes the browser finish style and layout now, inside the measured
          // time.
          document.body.getBoundingClientRect();
          times.push(performance.now() - start);
          // Round 0 selects and expects 80 keys, round 1 deselects and expects 0.
          const expected = round % 2 ? 0 : 80;
          if (document.querySelectorAll(".keycap.is-selected").length !== expected) {
            throw new Error("The keyboard wasn't drawn again.");
          }
        }
        return Math.min(...times);
      }, ROUNDS);
    },
    { simulated: true },
  );
}
