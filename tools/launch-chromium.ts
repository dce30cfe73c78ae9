import { type Browser, chromium } from "playwright";
import { findChromium } from "./chromium.mjs";

/** The Chromium found on this machine, drawing 3D in software so that it looks alike everywhere. */
export function launchChromium(): Promise<Browser> {
  return chromium.launch({
    executablePath: findChromium(),
    args: ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"],
  });
}
