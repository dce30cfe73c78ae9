import type { Page } from "playwright";
import type { Bench } from "./measures";

const KEYS = ["KeyW", "KeyA", "KeyS", "KeyD", "KeyQ", "KeyE", "KeyR", "KeyF", "Space", "ShiftLeft"];
const SAMPLES_A_SECOND = 1000;
const ROUNDS = 5;

/** Returns the longest frame of the open trigger section while ten keys move, in the quickest of several seconds. */
export async function longestLiveFrame(bench: Bench): Promise<number> {
  return onKeyboard(bench, async (page) => {
    const rounds: number[] = [];
    while (rounds.length < ROUNDS)
      rounds.push(await page.evaluate(liveSecond, [KEYS, SAMPLES_A_SECOND] as const));
    return Math.min(...rounds);
  });
}

/** Returns the time from a step of the actuation slider, with all keys selected, to the finished layout. */
export async function sliderStep(bench: Bench): Promise<number> {
  return onKeyboard(bench, (page) =>
    page.evaluate(() => {
      const slider = document.getElementById("triggerTravel") as HTMLInputElement;
      document.getElementById("triggerSelectAllButton")?.click();
      const times = Array.from({ length: 40 }, (_, step) => {
        const start = performance.now();
        slider.value = String(step + 1);
        slider.dispatchEvent(new Event("input", { bubbles: true }));
        document.body.getBoundingClientRect();
        return performance.now() - start;
      });
      return times.sort((one, other) => one - other)[times.length / 2] ?? 0;
    }),
  );
}

function onKeyboard(bench: Bench, measure: (page: Page) => Promise<number>): Promise<number> {
  return bench.open(
    async (page) => {
      await page.waitForFunction(() => document.body.dataset.gatePhase === "idle");
      await page.evaluate(() => simulator.choose("VE75VIRADU"));
      await page.locator("#gateConnectButton").click();
      await page.locator("#activityLog", { hasText: "Live depth ready" }).waitFor();
      return measure(page);
    },
    { simulated: true },
  );
}

/** Runs in the page. A frame lasts from its first callback until the browser starts the next task. */
async function liveSecond([keys, least]: readonly [keys: readonly string[], least: number]): Promise<number> {
  const [keyboard] = simulator.devices();
  if (!keyboard) throw new Error("No keyboard is connected.");
  const watch = new AbortController();
  let samples = 0;
  for (const device of await navigator.hid.getDevices()) {
    device.addEventListener(
      "inputreport",
      () => {
        samples += keys.length;
      },
      { signal: watch.signal },
    );
  }
  let strokes = 0;
  const hand = setInterval(() => {
    strokes += 1;
    for (const [place, key] of keys.entries()) keyboard.press(key, (strokes + place) % 2 ? 3.8 : 0.4);
  }, 30);

  let longest = 0;
  const { port1, port2 } = new MessageChannel();
  const end = performance.now() + 1000;
  let frame = new Promise((resolve) => requestAnimationFrame(resolve));
  while (performance.now() < end) {
    await frame;
    const start = performance.now();
    // Request the frame before the page does, so that this callback remains the first.
    frame = new Promise((resolve) => requestAnimationFrame(resolve));
    await new Promise((resolve) => {
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
    longest = Math.max(longest, performance.now() - start);
  }
  clearInterval(hand);
  watch.abort();
  for (const key of keys) keyboard.release(key);
  if (samples < least) throw new Error(`Only ${samples} samples arrived in a second.`);
  return longest;
}
