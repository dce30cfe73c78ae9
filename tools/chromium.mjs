import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "chrome"];

/**
 * 3D is drawn in software, so that it looks alike everywhere. The page itself is drawn without a graphics card too: one
 * that is played by software takes ten times as long for it.
 */
export const CHROMIUM_SWITCHES = [
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--disable-gpu-compositing",
];

/** Keyboards stay flat: a picture of the live 3D one takes software a good part of a second. */
export const WITHOUT_3D = "--disable-3d-apis";

/** The Chromium named by `CHROMIUM`, else the first on the PATH; undefined when there is none. */
export function findChromium(env = process.env) {
  if (env.CHROMIUM) return env.CHROMIUM;
  for (const folder of (env.PATH ?? "").split(delimiter)) {
    for (const name of NAMES) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not here; the next folder may have it.
      }
    }
  }
  return undefined;
}
