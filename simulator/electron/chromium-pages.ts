import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { type BrowserContext, chromium, type Frame, type Page } from "playwright";
import { build } from "vite";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "../../tools/chromium.mjs";
import type { SimulatedApp } from "./app";
import type { PageMessage } from "./page/in-page";
import type { PageHost, ShownPage } from "./window";

/**
 * Chromium lets a page read modules and data from its folder only with this switch. Electron always allows
 * it.
 */
const SWITCHES = ["--allow-file-access-from-files", ...CHROMIUM_SWITCHES, WITHOUT_3D];

const NOTHING = "about:blank";

/**
 * Opens windows as real pages in Chromium, and runs the app's bridge script before the page's own scripts.
 */
export class ChromiumPages {
  /** Errors in the pages' consoles. */
  readonly problems: string[] = [];
  readonly #platform: string;
  readonly #pages: ChromiumPage[] = [];
  #context: Promise<BrowserContext> | null = null;

  constructor(platform: string) {
    this.#platform = platform;
  }

  /** Returns the page of the window that was opened last. */
  page(): Promise<Page> {
    const newest = this.#pages.at(-1);
    if (!newest) throw new Error("No window was opened.");
    return newest.page;
  }

  open = (host: PageHost, { webPreferences }: Record<string, unknown>, app: SimulatedApp): ShownPage => {
    // Pages store their data in the user data folder, as in Electron.
    this.#context ??= chromium.launchPersistentContext(join(app.getPath("userData"), "Chromium"), {
      executablePath: findChromium(),
      args: SWITCHES,
      viewport: { width: 1460, height: 1000 },
      reducedMotion: "reduce",
    });
    const { preload } = webPreferences as { preload: string };
    const page = this.#context.then((context) => this.#prepare(context, host, preload));
    const shown = new ChromiumPage(page);
    this.#pages.push(shown);
    return shown;
  };

  async end(): Promise<void> {
    // When the browser ends, it doesn't wait until its pages have saved everything.
    await Promise.all(this.#pages.map(({ closed }) => closed));
    await (await this.#context)?.close();
  }

  async #prepare(context: BrowserContext, host: PageHost, preload: string): Promise<Page> {
    const page = await context.newPage();
    page.on("console", (message) => message.type() === "error" && this.problems.push(message.text()));
    page.on("pageerror", (error) => this.problems.push(error.message));
    await page.exposeBinding("toElectron", ({ frame }, message) => answer(host, frame, message));
    const process = JSON.stringify({
      platform: this.#platform,
      versions: { chrome: "140.0", electron: "45.0" },
    });
    // Electron runs the bridge script only in the window's own page, not in frames.
    await page.addInitScript(`if (window === window.top && location.href !== "${NOTHING}") {
      ${await inPageScript()}
      ElectronPage.startPage(${process}, function (require, process, exports, module) {
        ${readFileSync(preload, "utf8")}
      });
    }`);
    return page;
  }
}

class ChromiumPage implements ShownPage {
  readonly page: Promise<Page>;
  /** Resolves when a closed window no longer exists. */
  closed: Promise<void> | null = null;

  constructor(page: Promise<Page>) {
    this.page = page;
  }

  async load(address: string): Promise<void> {
    await (await this.page).goto(address);
  }

  push(channel: string, args: unknown[]): void {
    this.#run((page) =>
      page.evaluate(([name, payload]) => globalThis.fromElectron?.push(name, payload), [
        channel,
        args,
      ] as const),
    );
  }

  setVisible(visible: boolean): void {
    this.#run((page) => page.evaluate((shown) => globalThis.fromElectron?.setVisible(shown), visible));
  }

  close(): void {
    this.closed = this.page.then(leave);
  }

  /** Runs a task in the page. If the page is just changing documents, the task is lost, as in Electron. */
  #run(task: (page: Page) => Promise<unknown>): void {
    this.page.then(task).catch((error) => {
      if (!this.closed && !/context was destroyed/.test(error.message)) throw error;
    });
  }
}

/**
 * Leaves the page before closing it. If a page is busy for half a second, Chromium closes it without
 * "pagehide", but always fires that event when leaving a page.
 */
async function leave(page: Page): Promise<void> {
  await page.goto(NOTHING);
  await page.close();
}

function answer(host: PageHost, frame: Frame, message: PageMessage): unknown {
  switch (message.ask) {
    case "invoke":
      return host.invoke(frame.url(), message.channel, [...message.args]);
    case "send":
      return host.send(frame.url(), message.channel, [...message.args]);
    case "select-hid-device":
      return host.session.selectHidDevice(message.devices);
    case "device-permission":
      return host.session.allowsDevice(message.device);
    case "navigate":
      return host.navigate(message.url, frame.parentFrame() === null);
    case "open-window":
      return host.openWindow(message.url);
  }
}

let script: Promise<string> | null = null;

function inPageScript(): Promise<string> {
  script ??= build({
    configFile: false,
    logLevel: "error",
    build: {
      write: false,
      minify: false,
      lib: {
        entry: resolve(import.meta.dirname, "page/in-page.ts"),
        name: "ElectronPage",
        formats: ["iife"],
      },
    },
  }).then((built) => {
    const [output] = [built].flat();
    if (!output || !("output" in output)) throw new Error("The page's half of Electron was not built.");
    return output.output[0].code;
  });
  return script;
}
