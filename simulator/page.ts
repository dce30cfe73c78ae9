/*
 * Puts a simulated bench in the place of navigator.hid, so that the page's HID calls reach
 * simulated devices. Devices come from the saved state or, if there's none to restore, from the
 * models marked for the first start. A panel and a simulated backend are then connected.
 */
import { Backend } from "./backend/backend";
import { Bench } from "./bench";
import { MODELS } from "./models";
import { openChooser } from "./page/chooser";
import { answerFromBackend, offerFirmware } from "./page/network";
import { showPanel } from "./page/panel";
import { localStore } from "./store";

declare global {
  /** The simulated devices, for the console and tests. */
  var simulator: Bench;
}

const bench = new Bench({
  models: MODELS,
  store: localStore(),
  hasGesture: () => navigator.userActivation.isActive,
  // The callback uses the constant that is still being assigned here, so it mustn't run before the
  // constructor has returned.
  openChooser: (passes, closed) => openChooser(bench, passes, closed),
});
Object.defineProperty(navigator, "hid", { configurable: true, value: bench.hid });
globalThis.simulator = bench;

if (!bench.restore()) {
  for (const [modelKey, { atFirstStart }] of Object.entries(MODELS)) if (atFirstStart) bench.plug(modelKey);
}
addEventListener("pagehide", () => bench.save());
setInterval(() => bench.save("changed"), 2000);
// The user's own mouse moves the simulated ones, so that they don't fall asleep under the user's hand.
document.addEventListener("pointermove", () => {
  // Firmware that doesn't list this code is skipped. For the Selka, the call restarts the time
  // until sleep.
  for (const { firmware } of bench.devices())
    if (firmware.codes?.includes("move")) firmware.press?.("move", 0);
});

const showMessage = showPanel(bench, MODELS);
const backend = new Backend({
  store: localStore("simulated-account:"),
  onMail: ({ to, code }) => showMessage(`Mail to ${to}: your code is ${code}`),
});
answerFromBackend(backend);
offerFirmware();
