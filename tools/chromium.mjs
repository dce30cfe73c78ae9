import { accessSync, constants } from "node:fs";
import { posix, win32 } from "node:path";

/**
 * Features that are switched off. With the first two, every new page also loads the browser's own address bar, which
 * takes as long as Studio does. The others are the ones that Playwright switches off, because this list replaces its own.
 */
const WITHOUT_FEATURES = [
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "AimEnabled",
  "AvoidCorsURLLoaderRestartOnRedirect",
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "DestroyProfileOnBrowserClose",
  "HttpsFirstBalancedModeAutoEnable",
  "HttpsUpgrades",
  "LensOverlay",
  "MediaRouter",
  "NetworkTimeServiceQuerying",
  "OptimizationHints",
  "PaintHolding",
  "PreconnectToSearch",
  "SuppressFullscreenFromUnfocusedView",
  "TcpPortRandomizationWin",
  "ThirdPartyStoragePartitioning",
];

/**
 * Switches that make Chromium draw 3D in software, so that it looks the same everywhere. The page itself is drawn
 * without a graphics card too, because a simulated one would take ten times as long.
 */
export const CHROMIUM_SWITCHES = [
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--disable-gpu-compositing",
  `--disable-features=${WITHOUT_FEATURES.join()}`,
];

/** Switch that keeps keyboards in 2D. In software, a picture of the live 3D keyboard takes almost a second. */
export const WITHOUT_3D = "--disable-3d-apis";

/** Folders of Chrome and Edge, which aren't on the PATH of Windows and macOS. Chrome comes first. */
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

/** Returns the Chromium in `CHROMIUM`, or else the first one found on this computer, or undefined. */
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

/**
 * Returns whether the file can be started, without starting it: on Windows, Chrome would open a window even with
 * `--version`.
 */
export function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
