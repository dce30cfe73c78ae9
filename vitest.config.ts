import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./tools/chromium.mjs";
import { studioPage } from "./tools/page/vite-plugin";

// `*.test.ts` runs in Node.js, `*.page.test.ts` in a real browser, `journeys/` against the built studio.
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "node",
          environment: "node",
          include: ["{renderer,simulator,desktop,tools}/**/*.test.ts"],
          exclude: ["**/*.page.test.ts", "**/node_modules/**"],
        },
      },
      {
        plugins: [studioPage()],
        test: {
          name: "browser",
          include: ["{renderer,simulator}/**/*.page.test.ts"],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"],
              },
            }),
            instances: [{ browser: "chromium", viewport: { width: 1440, height: 900 } }],
          },
        },
      },
      {
        test: {
          name: "journeys",
          environment: "node",
          include: ["journeys/**/*.test.ts"],
          testTimeout: 60_000,
          hookTimeout: 120_000,
          // Several browsers share the machine: what takes an instant can take seconds then.
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
});
