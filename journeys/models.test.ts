/*
 * Bundles the model loader into one script, runs it in the studio's page on the local server and
 * in the desktop app, and measures a known part to see that the model was really unpacked.
 */
import { resolve } from "node:path";
import type { Page } from "playwright";
import { build, type Rolldown } from "vite";
import { beforeAll, expect, it } from "vitest";
import { useDesktop } from "./desktop/desktop";
import { useStudio } from "./studio";

const studio = useStudio({ simulated: false });
const desktop = useDesktop();
let loader = "";

beforeAll(async () => {
  // The result stays in memory as a classic script, which has no import.meta, so that address is
  // replaced by the page's own.
  const [bundle] = (await build({
    configFile: false,
    logLevel: "error",
    define: { "import.meta.url": "document.baseURI" },
    build: {
      write: false,
      lib: { entry: resolve(import.meta.dirname, "model-loader.ts"), formats: ["iife"], name: "loader" },
    },
  })) as Rolldown.RolldownOutput[];
  loader = bundle?.output[0].code ?? "";
});

it.each([
  ["on the local server", () => studio.open()],
  ["in the desktop app", async () => (await desktop.start()).page],
])(
  "the security policy of a page %s lets it unpack its models",
  async (_where, open: () => Promise<Page>) => {
    const page = await open();
    const size = await page.evaluate(
      `${loader}; loader.measurePart("./assets/models/mice/garrow-pro-black.glb", "WHEEL-RUBBER")`,
    );
    // The sides are in thousandths of a model unit, rounded.
    expect(size).toEqual([7, 23, 23]);
  },
);
