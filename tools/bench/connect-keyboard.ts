import type { Page } from "playwright";
import type { Bench } from "./measures";

const MODEL = "VE75VIRADU";
const RUNS = 24;
/** Milliseconds until a connection, its end and all animations on the page are finished. */
const REST = 900;

interface Reading {
  milliseconds: number;
  exchanges: number;
}

/** Returns the shortest time from plugging in the keyboard to its last answer. */
export async function connectingTime(bench: Bench): Promise<number> {
  return Math.min(...(await connections(bench, RUNS)).map(({ milliseconds }) => milliseconds));
}

export async function connectingExchanges(bench: Bench): Promise<number> {
  return Math.max(...(await connections(bench, 1)).map(({ exchanges }) => exchanges));
}

function connections({ open }: Bench, runs: number): Promise<Reading[]> {
  return open(
    async (page) => {
      // Approves the keyboard, so that it connects as soon as it is plugged in.
      await phase(page, "idle");
      await page.evaluate((model) => simulator.choose(model), MODEL);
      await page.locator("#gateConnectButton").click();
      await phase(page, "connected");
      const readings: Reading[] = [];
      while (readings.length < runs) {
        await page.evaluate(() => {
          for (const device of simulator.devices()) device.unplug();
        });
        await phase(page, "idle");
        await page.waitForTimeout(REST);
        readings.push(await page.evaluate(plugAndWatch, MODEL));
      }
      return readings;
    },
    { simulated: true },
  );
}

function phase(page: Page, name: "idle" | "connected"): Promise<unknown> {
  return page.waitForFunction((name) => document.body.dataset.gatePhase === name, name);
}

/**
 * Runs in the page, between the studio and the keyboard. Counts requests until the workspace opens. It doesn't check
 * for that in every frame, because that alone would make the page draw.
 */
function plugAndWatch(model: string): Promise<Reading> {
  const reading = { milliseconds: 0, exchanges: 0 };
  let start = 0;
  let connected = false;
  const arrivals = new AbortController();
  navigator.hid.addEventListener(
    "connect",
    ({ device }) => {
      start ||= performance.now();
      const send = device.sendReport.bind(device);
      device.sendReport = (...report) => {
        if (!connected) reading.exchanges += 1;
        return send(...report);
      };
      device.addEventListener("inputreport", () => {
        if (!connected) reading.milliseconds = performance.now() - start;
      });
    },
    { signal: arrivals.signal },
  );
  void simulator.plug(model);
  return new Promise((resolve) => {
    const watch = new MutationObserver(() => {
      if (document.body.dataset.gatePhase !== "connected") return;
      connected = true;
      watch.disconnect();
      arrivals.abort();
      resolve(reading);
    });
    watch.observe(document.body, { attributeFilter: ["data-gate-phase"] });
  });
}
