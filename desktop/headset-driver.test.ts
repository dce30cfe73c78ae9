/*
 * Tests the driver service from download to script call, using a local HTTP server and a simulated
 * Windows, and tests the manifest check on its own. Setup provides a valid manifest and package; a
 * test then changes the served files, the host's facts or the options to bring about one outcome.
 * `installed` and `windows.runs` record what reached the script, which shows whether a refused
 * package was kept from it.
 */
import { createHash } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { simulatedNet } from "../simulator/electron/net";
import { PROGRAMS_START, SimulatedWindows } from "../simulator/windows/powershell";
import { writeDriverRelease } from "../tools/packaging/driver-release";
import { createOvCordaDriverService } from "./headset-driver";
import { validateDriverManifest } from "./headset-driver/manifest";
import type { Host } from "./host";
import { createFetch } from "./network";
import { testHost } from "./test/host";

const HOST = "downloads.orvanta.example";
/**
 * Plain text is enough, because the service checks just the size (18 bytes here) and the digest,
 * and doesn't unpack the archive.
 */
const PACKAGE = Buffer.from("a driver's package");
/**
 * The digest is in upper case on purpose of the checks below: they expect it in lower case, which
 * holds only if validation converts it.
 */
const manifest = {
  schemaVersion: 1,
  product: "ov-corda",
  architecture: "x64",
  version: "1.2.0",
  setupVersion: "1.2.0.7",
  sha256: createHash("sha256").update(PACKAGE).digest("hex").toUpperCase(),
  size: PACKAGE.length,
  url: `https://${HOST}/drivers/ov-corda/driver.zip`,
};

let folder: string;
let windows: SimulatedWindows;
let server: Server;
/** Answers of the simulated driver server, by path. */
let files: Record<string, (response: ServerResponse) => void>;
/** Contents of the packages that the script was called with. */
let installed: string[];

beforeEach(({ skip }) => skip(!PROGRAMS_START));
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "driver-test-"));
  // Downloads go to this test's own temporary folder.
  vi.stubEnv("TMPDIR", folder);
  installed = [];
  windows = await SimulatedWindows.start(({ parameters }) => {
    // Has to be read during the call. The service deletes its download folder once the script has
    // ended, so the path would lead nowhere later.
    installed.push(readFileSync(parameters.ArchivePath ?? "", "utf8"));
    return { restartRequired: true };
  });
  files = {
    "/drivers/ov-corda/latest.json": (response) => response.end(JSON.stringify(manifest)),
    "/drivers/ov-corda/driver.zip": (response) => response.end(PACKAGE),
    "/stolen": (response) => response.end(PACKAGE),
  };
  server = createServer((request, response) => {
    // Looked up anew for each request, so a test can still replace an entry or the whole record
    // after the server has started. An empty record makes every path answer 404.
    const answer = files[request.url ?? ""];
    if (answer) answer(response);
    else response.writeHead(404).end();
  });
  // Port 0 lets the system pick a free port. `service` reads it from `server.address()`, which is
  // null until the server is listening, hence the wait.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
});

afterEach(async () => {
  // `close` stops new connections but leaves active ones open, such as those of an aborted
  // download, so they are ended explicitly.
  server.closeAllConnections();
  server.close();
  await windows.stop();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * Both host names lead to the same local server. A redirect to the second one therefore gets a
 * real answer and must be refused for its address, not because of a failed connection.
 */
function service(facts: Partial<Host> = {}, options = {}) {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const fetchImpl = createFetch(simulatedNet({ [HOST]: address, "elsewhere.example": address }) as never);
  return createOvCordaDriverService(testHost({ platform: "win32", env: windows.env, ...facts }), {
    fetchImpl,
    ...options,
  });
}
const leftovers = () => readdirSync(tmpdir()).filter((name) => name.startsWith("ov-corda-download-"));

it("downloads, checks and installs only once at a time, and cleans up", async () => {
  const before = leftovers();
  const { acquire } = service();
  // The second call is made before the first has finished, so it must join the running
  // installation.
  const [first, second] = await Promise.all([acquire(), acquire()]);
  expect(first).toEqual({
    status: "installed",
    version: "1.2.0",
    restartRequired: true,
    dryRun: false,
    source: "orvanta-r2",
  });
  // `toBe` asks for the identical object. Two separate runs would give equal results but different
  // objects.
  expect(second).toBe(first);
  expect(installed).toEqual([PACKAGE.toString()]);
  expect(windows.runs[0]?.parameters).toMatchObject({
    Action: "install",
    ExpectedSha256: manifest.sha256.toLowerCase(),
    ExpectedSetupVersion: "1.2.0.7",
  });
  expect(leftovers()).toEqual(before);
});

describe("a download that doesn't match its manifest is never installed", () => {
  // "/stolen" serves the correct bytes, so the size and digest would match. The address check
  // alone can refuse this package.
  const elsewhere = (response: ServerResponse) =>
    response.writeHead(302, { Location: "https://elsewhere.example/stolen" }).end();
  // Each row replaces one served file and names part of the expected message, which tells which
  // check refused it. The changed byte keeps the length at 18, so the digest must catch it. The
  // doubled package is sent with a length of 36 and fails on that header.
  it.each<[string, string, (response: ServerResponse) => void, string]>([
    ["another host", "driver.zip", elsewhere, "trusted Orvanta HTTPS host"],
    ["another host for the manifest", "latest.json", elsewhere, "trusted Orvanta HTTPS host"],
    [
      "a changed byte",
      "driver.zip",
      (response) => response.end(Buffer.from(PACKAGE).fill(0, 0, 1)),
      "SHA-256",
    ],
    [
      "another length",
      "driver.zip",
      (response) => response.end(Buffer.concat([PACKAGE, PACKAGE])),
      "does not match",
    ],
    [
      "more than announced",
      "driver.zip",
      (response) => {
        // Writing in two steps sends no Content-Length, so the early comparison is skipped and the
        // limit while reading must stop the 36 bytes.
        response.write(PACKAGE);
        response.end(PACKAGE);
      },
      "package is unexpectedly large",
    ],
    [
      "less than announced",
      "driver.zip",
      (response) => {
        // No length is announced here either. One byte stays within the limit, so the comparison
        // after reading (1 against 18) must refuse it.
        response.write("a");
        response.end();
      },
      "incomplete",
    ],
    [
      "an endless manifest",
      "latest.json",
      (response) => response.end(" ".repeat(70_000)),
      "manifest is unexpe",
    ],
    ["an error", "latest.json", (response) => response.writeHead(503).end(), "(HTTP 503)"],
  ])("%s", async (_name, file, answer, message) => {
    files[`/drivers/ov-corda/${file}`] = answer;
    await expect(service().acquire()).rejects.toMatchObject({
      message: expect.stringContaining(message),
      code: "OV_CORDA_DRIVER_ERROR",
    });
    expect(windows.runs).toHaveLength(0);
  });
});

it("uses the release included in the app if the server can't be reached and the release is complete", async () => {
  // With nothing to serve, the manifest request gets a 404, and the service turns to the bundled
  // release.
  files = {};
  const release = join(folder, "release");
  mkdirSync(release);
  writeFileSync(join(folder, "driver-1.zip"), PACKAGE);
  await writeDriverRelease(release, join(folder, "driver-1.zip"), "1.1.0", "1.1.0.0");
  const { acquire } = service({}, { bundledPackageDirectory: release, dryRun: true });
  await expect(acquire()).resolves.toMatchObject({
    source: "bundled-fallback",
    version: "1.1.0",
    status: "verified",
  });

  // The size stays the same, so the digest check has to notice the change. It also shows that the
  // same service checks the bundled files again on its next call.
  writeFileSync(join(release, "driver-1.zip"), Buffer.from(PACKAGE).fill(0, 0, 1));
  await expect(acquire()).rejects.toThrow("bundled OV Corda driver package failed SHA-256");
});

it.each([
  [{ platform: "linux" }, "unsupported-platform"],
  [{ arch: "arm64" }, "unsupported-architecture"],
  [{ release: "10.0.17762" }, "unsupported-windows-version"],
])("doesn't start on %j", async (facts, status) => {
  // A download attempt would now be rejected, so a resolved status shows that the system is
  // checked before anything is fetched.
  files = {};
  await expect(service(facts).acquire()).resolves.toMatchObject({ status });
});

// Null means that the manifest stays valid: a schema version given as text is accepted. Otherwise
// the text is part of the expected error. 33,554,433 is one byte above the limit, and the
// shortened digest has 63 digits instead of 64.
it.each([
  [{ schemaVersion: "1" }, null],
  [{ schemaVersion: 2 }, "not compatible"],
  [{ setupVersion: "1.0.9" }, "invalid version"],
  [{ sha256: manifest.sha256.slice(1) }, "invalid SHA-256"],
  [{ size: 33_554_433 }, "size is invalid"],
  [{ size: 1.5 }, "size is invalid"],
  [{ url: manifest.url.replace("https", "http") }, "trusted Orvanta HTTPS host"],
  [{ url: manifest.url.replace("//", "//someone@") }, "trusted Orvanta HTTPS host"],
  [{ url: "driver.zip" }, "invalid URL"],
])("a manifest with %j: %s", (change, failure) => {
  const check = () => validateDriverManifest({ ...manifest, ...change });
  if (failure) expect(check).toThrow(failure);
  else expect(check().sha256).toBe(manifest.sha256.toLowerCase());
});
