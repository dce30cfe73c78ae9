import { expect, vi } from "vitest";
import { Bench, type BenchOptions } from "../../bench";
import { timerClock } from "../../clock";
import type { PlugOptions } from "../../firmware";
import type { DeviceHandle } from "../../handle";
import { HE_KEYBOARDS } from "../models";

export { passTimeAtOnce } from "../../test/time";

export function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Position of the last two bytes, which scripts write separately. */
const TAIL = 61;

/** A bench with one keyboard that the page may use, and a record of all reports. */
export class Desk {
  readonly bench: Bench;
  keyboard!: DeviceHandle;
  device!: HIDDevice;
  #reports: string[] = [];

  constructor(options: Partial<BenchOptions> = {}) {
    this.bench = new Bench({ models: HE_KEYBOARDS, clock: timerClock(), ...options });
    this.bench.traits.grantsAll = true;
  }

  static async with(modelKey: string, options?: PlugOptions, benchOptions?: Partial<BenchOptions>) {
    const desk = new Desk(benchOptions);
    await desk.plug(modelKey, options);
    return desk;
  }

  async plug(modelKey: string, options?: PlugOptions): Promise<void> {
    this.keyboard = await this.bench.plug(modelKey, options);
    await this.open();
  }

  /** Opens the interface that accepts requests, as soon as it is connected. */
  async open(): Promise<void> {
    const find = async () => {
      const devices = await this.bench.hid.getDevices();
      return devices.find(({ collections }) => collections[0]?.outputReports?.length);
    };
    await vi.waitFor(async () => expect(await find()).toBeDefined(), { timeout: 3000, interval: 10 });
    this.device = (await find()) as HIDDevice;
    this.device.addEventListener("inputreport", ({ data }) => {
      this.#reports.push(write(Buffer.from(data.buffer, data.byteOffset, data.byteLength)));
    });
    await this.device.open();
  }

  /** Returns the reports that have arrived since the last call. */
  heard(): string[] {
    return this.#reports.splice(0);
  }

  /** Sends one report and returns the reports that arrive within the next milliseconds. */
  async ask(hex: string): Promise<string[]> {
    this.heard();
    await this.device.sendReport(1, read(hex));
    await pause(20);
    return this.heard();
  }

  /** Sends the lines that begin with ">", and expects those with "<" as their answers. */
  async talk(script: string): Promise<void> {
    for (const part of script.split(">").slice(1)) {
      const [request = "", ...answers] = part.split("<");
      expect(await this.ask(request), request).toEqual(answers.map((answer) => write(read(answer))));
    }
  }
}

/** Reads a report from hexadecimal text. If the last two bytes aren't zeros, they follow after "|". */
function read(hex: string): Uint8Array<ArrayBuffer> {
  const report = new Uint8Array(TAIL + 2);
  for (const [part, text] of hex.replaceAll(/\s/g, "").split("|").entries()) {
    report.set(Buffer.from(text, "hex"), part * TAIL);
  }
  return report;
}

function write(report: Uint8Array): string {
  const [data = "", tail] = [report.subarray(0, TAIL), report.subarray(TAIL)].map((bytes) =>
    Buffer.from(bytes).toString("hex"),
  );
  return data.replace(/(00)+$/, "") + (tail === "0000" ? "" : `|${tail}`);
}
