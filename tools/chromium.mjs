import { accessSync, constants } from "node:fs";
import { posix, win32 } from "node:path";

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

/** Where each system keeps Chrome and Edge, which aren't on the PATH of Windows and macOS. Chrome comes first. */
const INSTALLED = {
  win32: {
    folders: ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"],
    programs: ["Google/Chrome/Application/chrome.exe", "Microsoft/Edge/Application/msedge.exe"],
  },
  darwin: {
    folders: ["", "HOME"],
    programs: [
      "Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
      "Applications/Chromium.app/Contents/MacOS/Chromium",
      "Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
    ],
  },
};
const ON_THE_PATH = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "chrome",
  "microsoft-edge",
];

/** Returns the Chromium that `CHROMIUM` names, else the first one found on this machine, else undefined. */
export function findChromium(env = process.env, { platform = process.platform, exists = isProgram } = {}) {
  return env.CHROMIUM || candidates(env, platform).find(exists);
}

function candidates(env, platform) {
  const { join, delimiter } = platform === "win32" ? win32 : posix;
  const { folders, programs } = INSTALLED[platform] ?? { folders: [], programs: [] };
  const roots = folders.map((name) => (name ? env[name] : "/")).filter(Boolean);
  const installed = programs.flatMap((program) => roots.map((root) => join(root, program)));
  const path = platform === "win32" ? [] : (env.PATH ?? "").split(delimiter);
  return [...path.flatMap((folder) => ON_THE_PATH.map((name) => join(folder, name))), ...installed];
}

/** Only looks at the file. Started with `--version`, Chrome would open a window on Windows. */
export function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
