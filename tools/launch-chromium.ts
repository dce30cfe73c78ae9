import { type Browser, chromium } from "playwright";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "./chromium.mjs";

/** Lets a Chromium without a window draw only if a program asks for it. Others ignore this. */
const WITHOUT_FRAMES = "--enable-begin-frame-control";

/** Starts the Chromium that was found on this computer. Pages are much faster if nothing has to be drawn. */
export function launchChromium({ draws = true, draws3d = false } = {}): Promise<Browser> {
  const args = [...CHROMIUM_SWITCHES, ...(draws3d ? [] : [WITHOUT_3D]), ...(draws ? [] : [WITHOUT_FRAMES])];
  return chromium.launch({ executablePath: findChromium(), args });
}
