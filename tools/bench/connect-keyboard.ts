import type { Page } from "playwright";
import type { Bench } from "./measures";

const MODEL = "VE75VIRADU";
const RUNS = 12;
/** Milliseconds after which a connection and its end have run out, with all that fades on the page. */
const REST = 600;

interface Reading {
  milliseconds: number;
  exchanges: number;
}

/** From plugging the keyboard in to its last answer, the quickest of several times. */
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
        const watch = await page.evaluateHandle(watchNextKeyboard);
        await page.evaluate((model) => void simulator.plug(model), MODEL);
        await phase(page, "connected");
        readings.push(await watch.jsonValue());
      }
      return readings;
    },
    { simulated: true },
  );
}

function phase(page: Page, name: "idle" | "connected"): Promise<unknown> {
  return page.waitForFunction((name) => document.body.dataset.gatePhase === name, name);
}

/** Runs in the page, between the studio and the keyboard. It counts until the workspace opens. */
function watchNextKeyboard(): Reading {
  const reading = { milliseconds: 0, exchanges: 0 };
  const { dataset } = document.body;
  let start = 0;
  navigator.hid.addEventListener("connect", ({ device }) => {
    start ||= performance.now();
    const send = device.sendReport.bind(device);
    device.sendReport = (...report) => {
      if (dataset.gatePhase !== "connected") reading.exchanges += 1;
      return send(...report);
    };
    device.addEventListener("inputreport", () => {
      if (dataset.gatePhase !== "connected") reading.milliseconds = performance.now() - start;
    });
  });
  return reading;
}
