import { createRequire } from "node:module";
import { resolve } from "node:path";
import type { Page } from "playwright";
import { afterEach, expect } from "vitest";
import { runBuiltShell } from "../../simulator/electron/built-shell";
import { ChromiumPages } from "../../simulator/electron/chromium-pages";
import { Computer } from "../../simulator/electron/computer";
import { type SimulatedElectron, simulateElectron } from "../../simulator/electron/electron";
import type { Internet } from "../../simulator/electron/net";

const PROJECT = resolve(import.meta.dirname, "../..");
const { version } = createRequire(import.meta.url)("../../package.json") as { version: string };

export interface StartOptions {
  computer?: Computer;
  flags?: string[];
  env?: Record<string, string>;
  internet?: Internet;
  /** Folder of resources. If it is set, the app runs like an installed one. */
  resources?: string;
}

/** The running desktop app. */
export interface RunningStudio extends SimulatedElectron {
  readonly page: Page;
  quit(): Promise<void>;
}

/**
 * Runs the built shell and the built page in a simulated Electron, with real pages as windows. Everything that a test
 * starts ends with it. Errors on a page's console make the test fail.
 */
export function useDesktop() {
  const computers = new Set<Computer>();
  const running = new Set<{ electron: SimulatedElectron; pages: ChromiumPages }>();
  const problems: string[] = [];

  async function end(started: { electron: SimulatedElectron; pages: ChromiumPages }): Promise<void> {
    running.delete(started);
    started.electron.app.quit();
    await started.pages.end();
    problems.push(...started.pages.problems);
  }

  afterEach(async () => {
    for (const started of [...running]) await end(started);
    for (const computer of computers) computer.throwAway();
    computers.clear();
    expect(problems.splice(0), "errors on the page's console").toEqual([]);
  });

  function computer(platform?: string): Computer {
    const made = new Computer(platform);
    computers.add(made);
    return made;
  }

  /** Starts the app without waiting for a window, because a second start has none. */
  function launch(options: StartOptions = {}) {
    const { computer: machine = computer(), flags = [], env = {}, internet = {}, resources } = options;
    const pages = new ChromiumPages(machine.platform);
    const packaged = resources !== undefined;
    const argv = packaged ? ["/opt/orvanta-studio", ...flags] : ["/opt/electron", PROJECT, ...flags];
    const electron = simulateElectron({
      computer: machine,
      argv,
      packaged,
      appFolder: PROJECT,
      version,
      internet,
      openPage: pages.open,
    });
    const started = { electron, pages };
    running.add(started);
    runBuiltShell(electron, {
      platform: machine.platform,
      arch: "x64",
      argv,
      env,
      release: "10.0.22631",
      resourcesPath: resources ?? "",
      defaultApp: !packaged,
      windowsStore: false,
    });
    return started;
  }

  async function start(options?: StartOptions): Promise<RunningStudio> {
    const started = launch(options);
    const { electron, pages } = started;
    await expect.poll(() => electron.windows.length).toBe(1);
    const page = await pages.page();
    await page.locator("html.is-desktop-app").waitFor();
    await expect.poll(() => electron.windows[0]?.webContents.isLoadingMainFrame()).toBe(false);
    return Object.assign(electron, { page, quit: () => end(started) });
  }

  return { computer, launch, start };
}
