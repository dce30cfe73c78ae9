import { cp, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { Browser, BrowserContext, ConsoleMessage, Page } from "playwright";
import { build, type Rolldown } from "vite";
import { launchChromium } from "../../tools/launch-chromium";
import { serveStudio } from "../../tools/serve/studio.mjs";
import type { Letter } from "./page/account-server";
import type { SharedAccounts } from "./shared-accounts";

/** The built studio and a browser, for as many computers as a test needs. */
export interface Place {
  /** The names of the device families. */
  readonly families: readonly string[];
  /** Starts a computer. Without `accounts`, it has an accounts' server of its own. */
  switchOn(accounts?: SharedAccounts): Promise<Computer>;
  close(): Promise<void>;
}

const DIST = resolve(import.meta.dirname, "../../dist");

export async function openPlace(): Promise<Place> {
  const [hands, dist, browser] = await Promise.all([
    pageScript(),
    copyStudio(),
    launchChromium({ draws: false }),
  ]);
  const server = await serveStudio({ simulated: true, dist });
  const switchOn = (accounts?: SharedAccounts) => Computer.start(browser, hands, server.url, accounts);
  const computer = await switchOn();
  const families = await computer.do(() => user.families);
  await computer.switchOff();
  return {
    families,
    switchOn,
    async close() {
      await browser.close();
      await server.close();
      await rm(dist, { recursive: true });
    },
  };
}

/** Returns the script that replaces the page's clock and acts as its user. */
async function pageScript(): Promise<string> {
  const [built] = (await build({
    configFile: false,
    root: import.meta.dirname,
    logLevel: "error",
    publicDir: false,
    build: {
      write: false,
      minify: false,
      lib: { entry: join(import.meta.dirname, "page/index.ts"), formats: ["iife"], name: "randomUse" },
    },
  })) as Rolldown.RolldownOutput[];
  return built?.output[0].code ?? "";
}

/**
 * Copies the built studio to a new folder. There the page's clock waits for each `import()`: even a script that was loaded
 * before takes real time. Returns the folder.
 */
async function copyStudio(): Promise<string> {
  const dist = await mkdtemp(join(tmpdir(), "random-use-"));
  await cp(DIST, dist, { recursive: true });
  const bundle = join(dist, "page/bundle");
  const change = async (file: string) => {
    const script = await readFile(join(bundle, file), "utf8");
    await writeFile(
      join(bundle, file),
      script.replace(/\bimport\((`[^`]*`|new URL\([^)]*\)[^()]*)\)/g, "waitForWork($&)"),
    );
  };
  await Promise.all((await readdir(bundle)).filter((file) => file.endsWith(".js")).map(change));
  return dist;
}

/** Closes the studio. A closed window forgets its session. */
async function leave(tab: Page | undefined): Promise<void> {
  await tab?.evaluate(() => sessionStorage.clear());
  await tab?.goto("about:blank");
}

/** Returns the true time. Throws if the page doesn't have a device, because another window would then take it. */
function timeWithDevice(): number {
  if (!user.look().device) throw new Error("Impossible: no device's page is open");
  simulator.save();
  return user.clock.time();
}

/** Resolves when the other windows know what was stored. */
const delivered = () => new Promise((resolve) => setTimeout(resolve, 50));

/**
 * Shows a window that has slept until this time. Even if its clock is ahead, it first handles what has arrived since, such
 * as the user's sign-in in another window. Hidden windows do so within a second.
 */
function wakeUp(time: number): void {
  user.clock.sleep(Math.max(1, time - user.clock.time()));
  document.dispatchEvent(new Event("visibilitychange"));
  dispatchEvent(new Event("focus"));
}

/** A browser with its own storage and devices. */
export class Computer {
  /** Errors on the page's console. */
  readonly errors: string[] = [];
  readonly #context: BrowserContext;
  readonly #url: string;
  readonly #accounts: SharedAccounts | undefined;
  /** The window in front. It is used again, because a new one would take three times as long to load the studio. */
  #tab: Page | undefined;
  /** Another window, with the studio or without it. */
  #other: Page | undefined;
  #otherIsOpen = false;
  #isOpen = false;
  /** The latest known time of the page, in milliseconds since the epoch. */
  #reached = 0;

  private constructor(context: BrowserContext, url: string, accounts?: SharedAccounts) {
    this.#context = context;
    this.#url = url;
    this.#accounts = accounts;
    accounts?.computers.push(this);
    // The account client reports there that it can't renew a session, which is no fault of the studio.
    const isFault = (message: ConsoleMessage) =>
      message.type() === "error" && !/^Auth\w*Error/.test(message.text());
    context.on("console", (message) => isFault(message) && this.errors.push(message.text()));
    context.on("weberror", (error) => this.errors.push(String(error.error())));
  }

  static async start(
    browser: Browser,
    hands: string,
    url: string,
    accounts?: SharedAccounts,
  ): Promise<Computer> {
    const context = await browser.newContext({
      viewport: { width: 1440, height: 900 },
      reducedMotion: "reduce",
    });
    // A busy computer may take long to load a page.
    context.setDefaultNavigationTimeout(240_000);
    await context.addInitScript(hands);
    const computer = new Computer(context, url, accounts);
    if (accounts) {
      await context.exposeBinding("askAccounts", (_page, request: Letter) =>
        accounts.answer(computer, request),
      );
      await context.exposeBinding("readMail", (_page, address: string) => accounts.codeFor(address));
    }
    await computer.open();
    return computer;
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  async open(): Promise<void> {
    // Time has passed since the studio was closed.
    await this.#context.addCookies([{ name: "time", value: String(this.#reached), url: this.#url }]);
    await this.#load();
  }

  /** Turns this into a new computer. A new browser context would be much slower, because it loads every file again. */
  async reset(): Promise<void> {
    // Other computers that are new already mustn't make time pass in the former page.
    this.#isOpen = false;
    const tab = await this.#openTab();
    await this.#whileOthersWait(() => tab.goto("about:blank"));
    if (this.#otherIsOpen) await leave(this.#other);
    this.#otherIsOpen = false;
    const browser = await this.#context.newCDPSession(tab);
    await browser.send("Storage.clearDataForOrigin", { origin: this.#url, storageTypes: "all" });
    await browser.detach();
    this.errors.length = 0;
    this.#reached = 0;
    await this.#load();
  }

  async reload(): Promise<void> {
    await this.#load((tab) => tab.reload());
  }

  async close(): Promise<void> {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    const tab = await this.#openTab();
    await this.#whileOthersWait(() => leave(tab));
  }

  /** Opens the studio in another window, which then sleeps. */
  async openAnother(): Promise<void> {
    if (this.#otherIsOpen) throw new Error("Impossible: there are two windows");
    if (await this.do(() => "ovDesktop" in globalThis)) throw new Error("Impossible: the app has one window");
    const time = await this.do(timeWithDevice);
    await this.#context.addCookies([{ name: "time", value: String(time), url: this.#url }]);
    this.#other ??= await this.#context.newPage();
    const other = this.#other;
    await this.#whileOthersWait(() => other.goto(this.#url));
    this.#otherIsOpen = true;
    await this.#whileOthersWait(() =>
      other.evaluate(() => {
        // Both windows have the same devices, but only the other one can use them.
        simulator.save = () => {};
        return user.clock.pass(3000);
      }),
    );
  }

  /** Looks at the other window for a moment, while this one has the devices. */
  async lookAtOther(): Promise<void> {
    if (!this.#otherIsOpen) throw new Error("Impossible: there is only one window");
    const time = await this.do(timeWithDevice);
    await this.#whileOthersWait(async () => {
      await this.#other?.evaluate(wakeUp, time);
      await this.#other?.evaluate(() => user.clock.pass(3000));
      await delivered();
    });
  }

  /** Goes on in the other window, where the devices are plugged in again. Closes this one if `closes` is set. */
  async changeWindow({ closes }: { closes: boolean }): Promise<void> {
    if (!this.#otherIsOpen) throw new Error("Impossible: there is only one window");
    const time = await this.time();
    const plugged = await this.do(() => localStorage.getItem("simulator:plugged") ?? "[]");
    if (closes) await this.#whileOthersWait(() => leave(this.#tab));
    else await this.do(() => user.giveDevices());
    this.#otherIsOpen = !closes;
    await delivered();
    [this.#tab, this.#other] = [this.#other, this.#tab];
    await this.do(wakeUp, time);
    await this.do((plugged) => user.takeDevices(plugged), plugged);
  }

  /** Closes the window that sleeps. */
  async closeOther(): Promise<void> {
    if (!this.#otherIsOpen) throw new Error("Impossible: there is only one window");
    this.#otherIsOpen = false;
    await leave(this.#other);
    await delivered();
  }

  switchOff(): Promise<void> {
    return this.#context.close();
  }

  /** Runs a function in the page. */
  do<Argument, Result>(task: (argument: Argument) => Result, argument: Argument): Promise<Awaited<Result>>;
  do<Result>(task: () => Result): Promise<Awaited<Result>>;
  async do(task: (argument: unknown) => unknown, argument?: unknown): Promise<unknown> {
    const page = this.#tab;
    if (!page || !this.#isOpen) throw new Error("Impossible: the studio is closed");
    return this.#whileOthersWait(() => page.evaluate(task, argument));
  }

  /** Runs a task of this computer. Until it ends, the other computers' requests aren't answered. */
  #whileOthersWait<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#accounts ? this.#accounts.during(this, task) : task();
  }

  /** Returns the open page's time in milliseconds since the epoch. */
  time(): Promise<number> {
    return this.do(() => user.clock.time());
  }

  async passUntil(time: number): Promise<void> {
    if (time <= this.#reached) return;
    this.#reached = time;
    if (this.isOpen) await this.do((time) => user.clock.pass(Math.max(0, time - user.clock.time())), time);
  }

  async #openTab(): Promise<Page> {
    this.#tab ??= await this.#context.newPage();
    return this.#tab;
  }

  async #load(go: (tab: Page) => Promise<unknown> = (tab) => tab.goto(this.#url)): Promise<void> {
    const tab = await this.#openTab();
    await this.#whileOthersWait(async () => {
      await go(tab);
      this.#isOpen = true;
      // The studio starts.
      await tab.evaluate(() => user.clock.pass(100));
    });
  }
}
