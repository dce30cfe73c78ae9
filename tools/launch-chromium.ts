import { type Browser, chromium } from "playwright";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "./chromium.mjs";

/** The Chromium found on this machine. */
export function launchChromium({ draws3d = false } = {}): Promise<Browser> {
  const args = draws3d ? CHROMIUM_SWITCHES : [...CHROMIUM_SWITCHES, WITHOUT_3D];
  return chromium.launch({ executablePath: findChromium(), args });
}
