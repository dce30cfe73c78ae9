import type { Page } from "playwright";
import { firstPicture, loadedBeforeGate } from "./first-load";
import { FULL_READS, fullRead } from "./full-reads";

/** What a measure gets: pages of the built studio, each in a browser that has never seen it. */
export interface Bench {
  /** With simulated devices when `simulated` is set. */
  open<T>(use: (page: Page) => Promise<T>, options?: { path?: string; simulated?: boolean }): Promise<T>;
}

export interface Measure {
  name: string;
  unit: string;
  limit: number;
  take: (bench: Bench) => Promise<number>;
}

/** What must stay fast. A line for each is printed by `npm run bench`. */
export const MEASURES: readonly Measure[] = [
  { name: "Scripts and styles before the gate is usable", unit: "kB", limit: 150, take: loadedBeforeGate },
  { name: "First picture of the page", unit: "ms", limit: 500, take: firstPicture },
  ...FULL_READS.map(({ name, exchanges, pauses = 0, ...keyboard }) => ({
    name: `Full read: ${name}`,
    unit: "ms",
    limit: Math.round(1.3 * (exchanges + pauses)),
    take: () => fullRead(keyboard),
  })),
];
