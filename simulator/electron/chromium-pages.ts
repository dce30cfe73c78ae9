import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { type BrowserContext, chromium, type Frame, type Page } from "playwright";
import { build } from "vite";
import { CHROMIUM_SWITCHES, findChromium, WITHOUT_3D } from "../../tools/chromium.mjs";
import type { SimulatedApp } from "./app";
import type { PageMessage } from "./page/in-page";
import type { PageHost, ShownPage } from "./window";

/** Chromium reads modules and data of a page from its folder only with this switch; Electron always does. */
const SWITCHES = ["--allow-file-access-from-files", ...CHROMIUM_SWITCHES, WITHOUT_3D];

const NOTHING = "about:blank";

/** Windows that are real pages of Chromium, with the app's bridge script before the page's own. */
export class ChromiumPages {
  /** Errors of the pages' consoles. */
  readonly problems: string[] = [];
  readonly #platform: string;
  readonly #pages: ChromiumPage[] = [];
  #context: Promise<BrowserContext> | null = null;

  constructor(platform: string) {
    this.#platform = platform;
  }

  /** The page of the window that was opened last. */
  page(): Promise<Page> {
    const newest = this.#pages.at(-1);
    if (!newest) throw new Error("No window was opened.");
    return newest.page;
  }

  open = (host: PageHost, { webPreferences }: Record<string, unknown>, app: SimulatedApp): ShownPage => {
    // What pages store lies in the folder of user data, as in Electron.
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
    // A browser that ends doesn't wait for what its pages still have to save.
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
    // Electron runs the bridge script in the window's own page, and in no frame within it.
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
  /** Settles when a window that was closed is gone. */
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

  /** What a page is told while it changes documents is lost, as in Electron. */
  #run(task: (page: Page) => Promise<unknown>): void {
    this.page.then(task).catch((error) => {
      if (!this.closed && !/context was destroyed/.test(error.message)) throw error;
    });
  }
}

/** Chromium closes a page that is busy for half a second without its "pagehide"; one that it leaves is always told. */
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
