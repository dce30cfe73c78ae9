import type { Page } from "playwright";
import type { Bench } from "./measures";

const MODEL = "VE75VIRADU";
const RUNS = 12;

interface Reading {
  milliseconds: number;
  exchanges: number;
}

/** From opening the keyboard to its last answer, the quickest of several connections. */
export async function connectingTime(bench: Bench): Promise<number> {
  return Math.min(...(await connections(bench)).map(({ milliseconds }) => milliseconds));
}

export async function connectingExchanges(bench: Bench): Promise<number> {
  return Math.max(...(await connections(bench, 1)).map(({ exchanges }) => exchanges));
}

function connections({ open }: Bench, runs = RUNS): Promise<Reading[]> {
  return open(
    async (page) => {
      await page.waitForFunction(() => document.body.dataset.gatePhase === "idle");
      const readings: Reading[] = [];
      while (readings.length < runs) readings.push(await connectOnce(page));
      return readings;
    },
    { simulated: true },
  );
}

async function connectOnce(page: Page): Promise<Reading> {
  const connected = (wanted: boolean) =>
    page.waitForFunction(
      (wanted) => document.body.dataset.gatePhase === (wanted ? "connected" : "idle"),
      wanted,
    );
  // Newly plugged in, so that it waits for its choice.
  await page.evaluate((model) => {
    for (const device of simulator.devices()) device.unplug();
    simulator.choose(model);
    return simulator.plug(model);
  }, MODEL);
  await connected(false);
  const watch = await page.evaluateHandle(watchKeyboard);
  await page.locator("#gateConnectButton").click();
  await connected(true);
  return watch.evaluate((stop) => stop());
}

/** Runs in the page, between the studio and the keyboard. */
function watchKeyboard(): () => Reading {
  const hid = navigator.hid;
  const request = hid.requestDevice.bind(hid);
  let start = 0;
  let end = 0;
  let exchanges = 0;
  hid.requestDevice = async (options) => {
    const devices = await request(options);
    for (const device of devices) {
      const send = device.sendReport.bind(device);
      device.sendReport = (...report) => {
        exchanges += 1;
        return send(...report);
      };
      device.addEventListener("inputreport", () => {
        end = performance.now();
      });
    }
    start = performance.now();
    return devices;
  };
  return () => {
    hid.requestDevice = request;
    return { milliseconds: end - start, exchanges };
  };
}
