/*
 * Runs the drawing page in a browser behind a local Vite server and passes shots to it. One
 * photographer can take many photographs, and the caller must call `leave` at the end to release
 * the browser, the server and the cache folder.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createServer } from "vite";
import { launchChromium } from "../launch-chromium";
import type { Photo, Shot } from "./shot";

const ROOT = resolve(import.meta.dirname, "../..");

export interface Photograph {
  readonly width: number;
  readonly height: number;
  /** Red, green, blue and opacity of each pixel, from the top left corner. */
  readonly pixels: Uint8Array;
}

export interface Photographer {
  photograph(shot: Shot): Promise<Photograph>;
  leave(): Promise<void>;
}

/** Opens a browser with a page that draws models. */
export async function photographer(): Promise<Photographer> {
  const cacheDir = mkdtempSync(join(tmpdir(), "pictures-"));
  const server = await createServer({
    root: ROOT,
    configFile: false,
    cacheDir,
    logLevel: "error",
    server: { port: 0, hmr: false, watch: null },
  });
  // Port 0 lets the system pick a free port, so the address can be read only after this.
  await server.listen();
  const browser = await launchChromium({ draws3d: true });
  const page = await browser.newPage();
  page.on("pageerror", (error) => console.error(error.message));
  await page.goto(`${server.resolvedUrls?.local[0]}tools/pictures/page.html`, { waitUntil: "networkidle" });
  return {
    async photograph(shot) {
      // The function runs inside the page, so it can't use variables from here. The shot must
      // consist of plain data, and pixels return as Base64.
      const photo: Photo = await page.evaluate((wanted) => window.photograph(wanted), shot);
      return { ...photo, pixels: Buffer.from(photo.pixels, "base64") };
    },
    async leave() {
      // The cache folder goes last, after the server that uses it has closed.
      await browser.close();
      await server.close();
      rmSync(cacheDir, { recursive: true, force: true });
    },
  };
}
