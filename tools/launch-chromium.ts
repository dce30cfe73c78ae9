import { type Browser, chromium } from "playwright";
import { CHROMIUM_SWITCHES, findChromium } from "./chromium.mjs";

/** The Chromium found on this machine. */
export function launchChromium(): Promise<Browser> {
  return chromium.launch({ executablePath: findChromium(), args: CHROMIUM_SWITCHES });
}
