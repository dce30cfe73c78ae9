import { isOldVersion } from "../programs";
import { type Commands, exactly, oneOf, type Running, type UsbMode, within } from "./command";

const USB_MODES: readonly UsbMode[] = ["keyboard", "xbox", "classic"];
const POLL_RATES = [1, 2, 4, 8];
const RESET = "RESET";

/**
 * Beginning of page 1 of the product information. It shows that the keyboard supports the additional
 * commands.
 */
const MARKER = "ORVANTA-HE/1";

export const info: Commands = { 0: { run: deviceInfo } };

export const productInfo: Commands = {
  0: { run: ({ program, version }) => ({ pages: productPages(program.model, version) }) },
};

export const usbMode: Commands = {
  0: {
    takes: exactly(1),
    run: (keyboard, [mode]) => keyboard.restartAs(oneOf(USB_MODES, USB_MODES[mode ?? -1], "USB mode")),
  },
};

export const gameLock: Commands = {
  0: {
    takes: exactly(2),
    run: ({ settings }, [rules = 0, sixKeys]) => {
      within(rules, 0, 0b1111, "Game Lock rules");
      const blocks = (bit: number) => ((rules >> bit) & 1) === 1;
      settings.gameLock = {
        win: blocks(0),
        shiftTab: blocks(1),
        altF4: blocks(2),
        altTab: blocks(3),
        sixKeys: within(sixKeys, 0, 1, "Six-key limit") === 1,
      };
    },
  },
};

export const pollRate: Commands = {
  128: { run: ({ settings }) => [settings.pollRate] },
  0: {
    takes: exactly(1),
    run: ({ settings }, [rate]) => {
      settings.pollRate = oneOf(POLL_RATES, rate, "Polling rate");
    },
  },
};

export const factoryReset: Commands = {
  0: {
    takes: exactly(RESET.length),
    run: (keyboard, data) => {
      oneOf([RESET], new TextDecoder().decode(data), "Factory reset");
      keyboard.factoryReset();
    },
  },
};

/** Returns the product information. In the bootloader, it describes the program that was started last. */
export function productPages(model: string, version: string): Uint8Array[] {
  const name = model.startsWith("VE75") ? "OV75HE" : "VO61HE";
  const texts = [`${name},US,HE,A,${model},${version}`, MARKER];
  return texts.map((text) => new TextEncoder().encode(text));
}

export function deviceInfo({ settings, latched, version }: Running): Uint8Array {
  const { win, shiftTab, altF4, altTab, sixKeys } = settings.gameLock;
  const isCalibrated = settings.keys.every(({ calibrated }) => calibrated);
  const bytes = new Uint8Array(18);
  bytes[0] = bits(latched);
  bytes[12] = 0x80; // the six-key limit is supported
  bytes[13] = bits(!isOldVersion(version), true, true); // RS, RKRT, controller modes
  bytes[14] = bits(true, true, true, true, isCalibrated); // key colors, deadband, SOCD, switch types
  bytes[15] = bits(win, shiftTab, altF4, altTab);
  bytes[17] = bits(sixKeys);
  return bytes;
}

/** Combines flags to a byte. The first one is bit 0. */
function bits(...values: boolean[]): number {
  return values.reduce((byte, value, bit) => byte | (Number(value) << bit), 0);
}
