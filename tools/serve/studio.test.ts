/*
 * Tests the studio's server over real HTTP, with a tiny build in a temporary folder. Two servers
 * share that folder, one plain and one with simulated devices, so the tests can tell their answers
 * apart. The file secret.txt lies beside the two served folders and shows whether a path can climb
 * out of them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { serveStudio } from "./studio.mjs";

/**
 * The server inserts the simulator before `<script type="module"`, so the tag must start exactly
 * like this.
 */
const PAGE = '<head><script type="module" crossorigin src="./bundle/app.js"></script></head>';

const dist = mkdtempSync(join(tmpdir(), "studio-dist-"));
let own: Awaited<ReturnType<typeof serveStudio>>;
let simulated: typeof own;

beforeAll(async () => {
  mkdirSync(join(dist, "page/data"), { recursive: true });
  mkdirSync(join(dist, "simulator"));
  writeFileSync(join(dist, "page/index.html"), PAGE);
  // With its quotes this makes 5002 bytes, above the 1000 that a body must exceed to be
  // compressed.
  writeFileSync(join(dist, "page/data/keys.json"), JSON.stringify("k".repeat(5000)));
  writeFileSync(join(dist, "simulator/page.js"), "simulate()");
  writeFileSync(join(dist, "secret.txt"), "secret");
  own = await serveStudio({ dist });
  simulated = await serveStudio({ dist, simulated: true });
});

afterAll(async () => {
  await own.close();
  await simulated.close();
  rmSync(dist, { recursive: true });
});

/** Sends the path unchanged, while `fetch` would normalize it. */
function get(url: string, path: string, headers = {}, method = "GET") {
  return new Promise<{ status?: number; headers: NodeJS.Dict<string | string[]>; body: Buffer }>(
    (done, fail) => {
      const { port } = new URL(url);
      request({ host: "127.0.0.1", port, path, headers, method }, async (response) => {
        const parts: Buffer[] = [];
        for await (const part of response) parts.push(part);
        done({ status: response.statusCode, headers: response.headers, body: Buffer.concat(parts) });
      })
        .on("error", fail)
        .end();
    },
  );
}

describe("the local server", () => {
  it.each(["/", "/devices", "/devices?ov_r_pro_preview=1"])("shows the page at %s", async (path) => {
    const { status, headers, body } = await get(own.url, path);
    expect([status, headers["content-type"], body.toString()]).toEqual([
      200,
      "text/html; charset=utf-8",
      PAGE,
    ]);
  });

  it("starts the simulator before the studio, at the second address only", async () => {
    const { body } = await get(simulated.url, "/devices");
    expect(body.toString()).toMatch(/simulator\/page\.js"><\/script>\s*<script .*bundle\/app\.js/);
    expect((await get(simulated.url, "/simulator/page.js")).body.toString()).toBe("simulate()");
    expect((await get(own.url, "/simulator/page.js")).status).toBe(404);
  });

  // The paths fail for different reasons: the first four resolve outside the served folder, some
  // only after decoding. Then come a null byte, an escape that can't be decoded, a folder, and a
  // file that doesn't exist.
  it.each([
    "/../secret.txt",
    "/%2e%2e/secret.txt",
    "/data/..%2f..%2fsecret.txt",
    "/simulator/..%2fsecret.txt",
    "/%00",
    "/%",
    "/data",
    "/missing.js",
  ])("returns nothing for %s", async (path) => {
    expect((await get(simulated.url, path)).status).toBe(404);
  });

  it("compresses files, and doesn't send those that the browser still has", async () => {
    const { headers, body } = await get(own.url, "/data/keys.json", { "accept-encoding": "gzip, br" });
    expect(headers["content-encoding"]).toBe("gzip");
    expect(JSON.parse(gunzipSync(body).toString())).toHaveLength(5000);
    const again = await get(own.url, "/data/keys.json", { "if-none-match": headers.etag });
    expect([again.status, again.body.length]).toEqual([304, 0]);
    // The ETag combines size and modification time. Shrinking the file from 5002 bytes to 2
    // changes it even if both writes had the same time, so the old tag must bring the new content
    // instead of 304.
    writeFileSync(join(dist, "page/data/keys.json"), "[]");
    expect((await get(own.url, "/data/keys.json", { "if-none-match": headers.etag })).body.toString()).toBe(
      "[]",
    );
  });

  it("rejects other requests", async () => {
    expect((await get(own.url, "/", {}, "POST")).status).toBe(405);
  });
});
