import type { Studio } from "../../core/page";
import { gameLockCapabilities } from "../../devices/he-keyboard/game-lock";
import { type DeviceInfo, deviceTexts } from "../../devices/he-keyboard/sdk-types";

/** Offsets in a device information report: its data, and the features in it. */
const DATA = 5;
const LATCH = 0;
const ROLLOVER = 12;
const ADVANCED = 13;
const DATA_BYTES = 18;

/** Logs what a keyboard says it can do, to help developers find out why a board behaves differently. */
export interface CapabilityReport {
  /** Keeps a device information report, whether it was requested or not. */
  keepInfoReport(report: Uint8Array): void;
  /**
   * Logs a summary. Returns a function that prints the whole report to the console, which takes longer than a
   * request to the keyboard.
   */
  logCapabilities(info: DeviceInfo): () => void;
}

export function createCapabilityReport({ state, page }: Studio): CapabilityReport {
  let latest: Uint8Array | null = null;

  function dataByte(place: number): string {
    return hexadecimal(latest?.[DATA + place]);
  }

  function identity() {
    const texts = deviceTexts(state.deviceData);
    return { model: texts[0], series: texts[4], firmware: texts[5] };
  }

  return {
    keepInfoReport(report) {
      latest = report;
      page.gameLock.updateGameLockActivationFromInfo({ lockKeyEnable: report[DATA + LATCH] === 1 });
    },

    logCapabilities(info) {
      const { isRKRT, isRS, isGamePad, lockKeyEnable, isAllAnd6KeySwitch } = info;
      const advanced = { isRKRT, isRS, isGamePad, data13: dataByte(ADVANCED) };
      page.core.log("Advanced remap capability check", listed(advanced));
      const { gameLockActive, rolloverSwitch: rollover } = gameLockCapabilities(info);
      const gameLock = { lockKeyEnable, isAllAnd6KeySwitch, gameLockActive, rollover };
      const raw = latest
        ? listed({ data0: dataByte(LATCH), data12: dataByte(ROLLOVER) })
        : "raw report unavailable";
      page.core.log("Game Lock capability check", `${listed(gameLock)} ${raw}`);
      const { lockWin, lockShiftTab, lockAltTab, lockAltF4, is6KeyMode } = info;
      const report = latest ?? [];
      return () => {
        const bytes = Array.from(report, hexadecimal);
        console.info("[Advanced remaps] capability report", {
          keyboard: page.identity.deviceDisplayName(),
          ...identity(),
          ...advanced,
        });
        console.info("[Game Lock] capability report", {
          ...identity(),
          ...gameLock,
          rules: { lockWin, lockShiftTab, lockAltTab, lockAltF4, is6KeyMode },
          data: bytes.slice(DATA, DATA + DATA_BYTES),
          report: bytes,
        });
      };
    },
  };
}

function listed(values: Readonly<Record<string, unknown>>): string {
  return Object.entries(values)
    .map(([name, value]) => `${name}=${value}`)
    .join(" ");
}

function hexadecimal(byte: number | undefined): string {
  return byte === undefined ? "n/a" : `0x${byte.toString(16).padStart(2, "0")}`;
}
