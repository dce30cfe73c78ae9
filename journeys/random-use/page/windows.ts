import { TestWindows } from "../../../renderer/features/headset/test/windows";

const STATE = "random-use:windows";
/** Time in milliseconds until Windows answers the next request. */
const ANSWERS_EVERY = 300;

/** The sound settings that Windows and the headset's driver have. */
const WINDOWS = new TestWindows();

/** Reads a setting from Windows. Returns undefined in a browser, where the page can't change it. */
export function inWindows<Value>(read: (windows: TestWindows) => Value): Value | undefined {
  return "ovDesktop" in globalThis ? read(WINDOWS) : undefined;
}

/** Runs the page in the desktop app, on a computer with the headset's driver. It keeps its settings after a reload. */
export function startWindows(): void {
  localStorage.setItem(STATE, localStorage.getItem(STATE) ?? "{}");
  const headset = () => simulator.devices().some(({ modelKey }) => modelKey === "OVCORDA");
  Object.defineProperty(WINDOWS, "away", { get: () => (headset() ? "" : "endpoint-unplugged") });
  WINDOWS.holdAnswers();
  setInterval(() => WINDOWS.takeAnswer()?.(), ANSWERS_EVERY);
  addEventListener("pagehide", () => {
    const { endpoints, equalizer } = WINDOWS;
    localStorage.setItem(STATE, JSON.stringify({ endpoints, equalizer }));
  });
  Object.assign(globalThis, { ovDesktop: WINDOWS.bridge });
}

/** Starts Windows again after a reload. */
export function continueWindows(): void {
  const state = localStorage.getItem(STATE);
  if (!state) return;
  Object.assign(WINDOWS, JSON.parse(state));
  startWindows();
}
