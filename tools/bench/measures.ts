import type { Page } from "playwright";
import { connectingExchanges, connectingTime } from "./connect-keyboard";
import { firstPicture, loadedBeforeGate, longestStartTask } from "./first-load";
import { FULL_READS, fullRead } from "./full-reads";
import { slowestOperation } from "./keyboard-sdk";
import { longestLiveFrame, sliderStep } from "./live-keyboard";
import { MOUSE_READS } from "./mouse-reads";
import { boardRedraw } from "./redraw";

/** Opens the built studio for a measurement, each time in a browser that has never opened it. */
export interface Bench {
  /** Opens a page. With `simulated`, it has simulated devices. */
  open<T>(use: (page: Page) => Promise<T>, options?: { path?: string; simulated?: boolean }): Promise<T>;
}

export interface Measure {
  name: string;
  unit: string;
  limit: number;
  take: (bench: Bench) => Promise<number>;
}

/**
 * Number of requests in a full read of a Hall-effect keyboard: device data and information, macros, advanced keys, the
 * keys that are bound to Fn, two key map layers, travel, triggers, effects, lighting, color layer, colors, polling,
 * deadband, SOCD power and rules, Game Lock, switch types and their names. Each takes a millisecond.
 */
const KEYBOARD_READS = 20;
/** Requests before them that find out the firmware: a handshake and the question, with a pause in between. */
const KEYBOARD_IDENTITY = 2;
const IDENTITY_PAUSE = 80;
/** Opening the keyboard's interface is a transfer in one direction: half an exchange. */
const KEYBOARD_OPENING = 0.5;

const FRAME = 16.7;

/** Everything that must stay fast. `npm run bench` prints a line for each. */
export const MEASURES: readonly Measure[] = [
  { name: "Scripts and styles before the gate is usable", unit: "kB", limit: 150, take: loadedBeforeGate },
  { name: "First picture of the page", unit: "ms", limit: 500, take: firstPicture },
  { name: "Longest task at the start", unit: "ms", limit: 50, take: longestStartTask },
  { name: "All keys of a keyboard drawn again", unit: "ms", limit: FRAME / 2, take: boardRedraw },
  { name: "Frame while ten keys move", unit: "ms", limit: FRAME, take: longestLiveFrame },
  { name: "Step of the actuation slider", unit: "ms", limit: FRAME / 2, take: sliderStep },
  { name: "Slowest keyboard command, each exchange", unit: "ms", limit: 1.3, take: slowestOperation },
  ...MOUSE_READS,
  {
    name: "Exchanges to connect and read a keyboard",
    unit: "",
    limit: Math.round(1.3 * (KEYBOARD_IDENTITY + KEYBOARD_READS)),
    take: connectingExchanges,
  },
  {
    name: "Connecting and reading a keyboard",
    unit: "ms",
    limit: Math.round(1.3 * (KEYBOARD_OPENING + KEYBOARD_IDENTITY + KEYBOARD_READS) + IDENTITY_PAUSE),
    take: connectingTime,
  },
  ...FULL_READS.map(({ name, exchanges, pauses = 0, ...keyboard }) => ({
    name: `Full read: ${name}`,
    unit: "ms",
    limit: Math.round(1.3 * (exchanges + pauses)),
    take: () => fullRead(keyboard),
  })),
];
