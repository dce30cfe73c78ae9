/*
 * Passes requests for calibration and for live key depths on to the keyboard. Depths are refused
 * outside the USB mode "keyboard", and an interval of 0 stops them.
 */
import { Refusal } from "../frames";
import { type Commands, exactly, within } from "./command";

export const calibration: Commands = {
  1: { run: (keyboard) => keyboard.calibrate(true) },
  0: { run: (keyboard) => keyboard.calibrate(false) },
};

export const depth: Commands = {
  1: {
    takes: exactly(1),
    run: (keyboard, [interval]) => {
      if (keyboard.usbMode !== "keyboard") throw new Refusal("notNow");
      keyboard.stream(within(interval, 1, 100, "Milliseconds between two reports"));
    },
  },
  0: { run: (keyboard) => keyboard.stream(0) },
};
