import type { Browser, BrowserContext, Page } from "playwright";
import { afterAll, afterEach, beforeAll, expect } from "vitest";
import { launchChromium } from "../tools/launch-chromium";
import { serveStudio } from "../tools/serve/studio.mjs";

export interface OpenOptions {
  path?: string;
  size?: { width: number; height: number };
  /** Runs before the page is loaded, for example to set routes, storage or permissions. */
  prepare?: (context: BrowserContext) => Promise<void>;
  /** Console messages that the journey expects. All others make it fail. */
  expected?: RegExp;
}

export interface Studio {
  open(options?: OpenOptions): Promise<Page>;
  readonly url: string;
}

/**
 * Opens the built studio in a browser for the tests of one file. There are simulated devices unless `simulated` is
 * false. Keyboards are shown in 2D unless `draws3d` is set.
 * Each page starts with empty storage. An error on its console makes the test fail.
 */
export function useStudio({ simulated = true, draws3d = false } = {}): Studio {
  let server: Awaited<ReturnType<typeof serveStudio>>;
  let browser: Browser;
  const contexts: BrowserContext[] = [];
  const problems: string[] = [];

  beforeAll(async () => {
    server = await serveStudio({ simulated });
    browser = await launchChromium({ draws3d });
  });

  afterEach(async () => {
    await Promise.all(contexts.splice(0).map((context) => context.close()));
    expect(problems.splice(0), "errors on the page's console").toEqual([]);
  });

  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });

  return {
    get url() {
      return server.url;
    },
    async open({ path = "/", size = { width: 1440, height: 900 }, prepare, expected } = {}) {
      // Small pictures take less time to draw in software.
      const deviceScaleFactor = draws3d ? 0.5 : 1;
      const context = await browser.newContext({
        viewport: size,
        deviceScaleFactor,
        reducedMotion: "reduce",
      });
      contexts.push(context);
      context.setDefaultTimeout(60_000);
      await prepare?.(context);
      const page = await context.newPage();
      const report = (text: string) => expected?.test(text) || problems.push(text);
      page.on("console", (message) => message.type() === "error" && report(message.text()));
      page.on("pageerror", (error) => report(error.message));
      await page.goto(server.url + path);
      return page;
    },
  };
}
