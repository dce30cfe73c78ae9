import { type Browser, chromium } from "playwright";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "./chromium.mjs";

/** Starts the Chromium that was found on this computer. */
export function launchChromium({ draws3d = false } = {}): Promise<Browser> {
  const args = draws3d ? CHROMIUM_SWITCHES : [...CHROMIUM_SWITCHES, WITHOUT_3D];
  return chromium.launch({ executablePath: findChromium(), args });
}
