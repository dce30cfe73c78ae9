import { resolve } from "node:path";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { CHROMIUM_SWITCHES, findChromium } from "./tools/chromium.mjs";
import { studioPage } from "./tools/page/vite-plugin";

/** How long a test may wait. Only one that would never end reaches these; how quick something is, the bench tells. */
const PATIENCE = {
  testTimeout: 240_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 20_000 } },
  setupFiles: [resolve(import.meta.dirname, "tools/patient-waits.ts")],
} satisfies TestProjectInlineConfiguration["test"];

const VIEWPORT = { width: 1440, height: 900 };

/** Page tests that run a second time with a keyboard module that answers the least. */
const LEAST_KEYBOARD_MODULE = [
  "renderer/he-workspace/advanced/advanced.page.test.ts",
  "renderer/he-workspace/game-lock/rules.page.test.ts",
  "renderer/he-workspace/refused-settings.page.test.ts",
  "renderer/features/profiles/hardware/*.page.test.ts",
];

// `*.test.ts` runs in Node.js, `*.page.test.ts` in a real browser, `journeys/` against the built studio.
export default defineConfig({
  test: {
    // The page writes reports to the console that only help where something fails.
    silent: "passed-only",
    // Vitest reads this only here, not in the project.
    browser: { connectTimeout: PATIENCE.testTimeout },
    projects: [
      {
        test: {
          ...PATIENCE,
          name: "node",
          environment: "node",
          include: ["{renderer,simulator,desktop,tools,backend}/**/*.test.ts"],
          exclude: ["**/*.page.test.ts", "**/node_modules/**"],
        },
      },
      {
        plugins: [studioPage()],
        test: {
          ...PATIENCE,
          name: "browser",
          setupFiles: [
            ...PATIENCE.setupFiles,
            resolve(import.meta.dirname, "tools/quick-replaced-timers.ts"),
          ],
          // What a page has. `quick-replaced-timers.ts` explains why it has to be listed.
          fakeTimers: {
            toFake: [
              "Date",
              "performance",
              "setTimeout",
              "clearTimeout",
              "setInterval",
              "clearInterval",
              "requestAnimationFrame",
              "cancelAnimationFrame",
              "requestIdleCallback",
              "cancelIdleCallback",
            ],
          },
          include: ["{renderer,simulator}/**/*.page.test.ts"],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: CHROMIUM_SWITCHES },
            }),
            instances: [
              { browser: "chromium", viewport: VIEWPORT, provide: { answersLeast: false } },
              {
                name: "least keyboard module",
                browser: "chromium",
                viewport: VIEWPORT,
                provide: { answersLeast: true },
                include: LEAST_KEYBOARD_MODULE,
              },
            ],
          },
        },
      },
      {
        test: {
          ...PATIENCE,
          name: "journeys",
          environment: "node",
          include: ["journeys/**/*.test.ts"],
          globalSetup: resolve(import.meta.dirname, "journeys/build.ts"),
        },
      },
    ],
  },
});
