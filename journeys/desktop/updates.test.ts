/*
 * Plays a whole update of the desktop app, from the check to the start of the new version. A local
 * server stands for the maker's download address, and small files in the computer's folder act as
 * the old and the new app. The test declines the update first, so that the badge has to install it
 * later.
 */
import { createHash } from "node:crypto";
import { chmodSync, cpSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import { useDesktop } from "./desktop";

const desktop = useDesktop();
let server: Server;
// Works only after a call of offer, because the server has no value before that.
afterEach(() => void server.close());

/** Creates the maker's update folder with a newer version of the app. */
async function offer(version: string, app: Buffer): Promise<string> {
  const name = `orvanta-studio-${version}-linux-x64.AppImage`;
  // The hash and the size below are taken from the same bytes that the server sends, so the
  // download matches its description.
  const sha512 = createHash("sha512").update(app).digest("base64");
  const files: Record<string, string | Buffer> = {
    "/studio/latest-linux.yml": `version: ${version}
files:
  - url: ${name}
    sha512: ${sha512}
    size: ${app.length}
path: ${name}
sha512: ${sha512}
releaseDate: '2030-01-01T00:00:00.000Z'
`,
    [`/studio/${name}`]: app,
  };
  server = createServer((request, response) => {
    // The keys are bare paths, so the query is cut off first: "/studio/latest-linux.yml?x=1" finds
    // "/studio/latest-linux.yml". Other paths get an empty 404.
    const file = files[String(request.url).split("?", 1)[0] ?? ""];
    response.writeHead(file ? 200 : 404).end(file);
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

// The new version is a shell script.
it.skipIf(process.platform === "win32")(
  "finds a newer version, downloads it, and a click on the badge installs and starts it",
  async () => {
    const computer = desktop.computer();
    const file = (name: string) => join(computer.folder, name);
    // The script leaves a file behind when it runs, which is how the test sees that the new
    // version was started.
    const newApp = Buffer.from(`#!/bin/sh\necho started > "${file("new-app-ran")}"\n`);
    writeFileSync(file("studio.AppImage"), "the old app");
    chmodSync(file("studio.AppImage"), 0o755);
    cpSync("build", file("resources/tray"), { recursive: true });
    writeFileSync(
      file("resources/app-update.yml"),
      "provider: generic\nurl: https://downloads.orvanta.example/studio\nupdaterCacheDirName: studio-updater\n",
    );

    const { page, desk, app } = await desktop.start({
      computer,
      resources: file("resources"),
      internet: { "downloads.orvanta.example": await offer("99.0.0", newApp) },
      env: { APPIMAGE: file("studio.AppImage"), XDG_CACHE_HOME: file("cache") },
    });
    // The app checks for updates a few seconds after its start.
    const box = await desk.box("Update ready");
    expect(box.message).toBe("Orvanta Studio 99.0.0 has been downloaded.");
    // Declining must keep the download, so the tray and the badge still offer it.
    box.press("Later");
    expect(desk.item("tray", "Install Downloaded Update").enabled).toBe(true);
    const badge = page.locator("#desktopUpdateBadge");
    await expect.poll(() => badge.getAttribute("aria-label")).toBe("Install Orvanta Studio 99.0.0");

    await badge.click();
    await app.ended;
    // The new version takes the place of the old file, under the same name.
    expect(readFileSync(file("studio.AppImage"))).toEqual(newApp);
    // The new version runs as a process of its own, so its file can appear after the old app has
    // ended.
    await expect.poll(() => existsSync(file("new-app-ran"))).toBe(true);
  },
);
