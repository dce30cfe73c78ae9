/*
 * Installs or verifies the OV Corda driver package on x64 Windows. The package comes from a local
 * development path, from the server or, if the download fails, from the release bundled with the
 * app; its path, digest and installer version then go to a script. Unsupported systems get a
 * status instead of an error. Overlapping calls share one run, and its temporary folder is removed
 * after the script has ended or a step has failed.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { DriverInstallation } from "../renderer/core/desktop-bridge";
import {
  type DriverRelease,
  fileSize,
  loadBundledRelease,
  sha256File,
} from "./headset-driver/bundled-release";
import { downloadPackage, fetchDriverManifest } from "./headset-driver/download";
import { DRIVER_MANIFEST_URL, DRIVER_MAX_PACKAGE_BYTES, parsedHttpsUrl } from "./headset-driver/manifest";
import type { Fetch } from "./network";
import { KIB, moduleError, runJsonScript, type Script, type ScriptHost } from "./script-runner";
import { WINDOWS_EQUALIZER_MIN_BUILD, windowsBuild, windowsEqualizerSupported } from "./windows-version";

const SCRIPT = {
  name: "ov-corda-driver",
  maxBytes: 512 * KIB,
  code: "OV_CORDA_DRIVER_ERROR",
  failure: "OV Corda driver installation failed.",
  empty: "OV Corda driver verification returned no result.",
} as const;
const INSTALL: Script = { ...SCRIPT, timeout: 300_000 };
const VERIFY: Script = { ...SCRIPT, timeout: 30_000 };

export interface DriverOptions {
  readonly fetchImpl?: Fetch;
  readonly manifestUrl?: string;
  /** For development: package to use instead of a download or the app's own release. */
  readonly localPackagePath?: string;
  readonly bundledPackageDirectory?: string;
  /** True if the package should only be verified. */
  readonly dryRun?: boolean;
}

export interface DriverService {
  acquire(): Promise<DriverInstallation>;
}

export function createOvCordaDriverService(host: ScriptHost, options: DriverOptions = {}): DriverService {
  const { fetchImpl, localPackagePath = "", dryRun = false } = options;
  const { manifestUrl = DRIVER_MANIFEST_URL } = options;
  const bundled = options.bundledPackageDirectory ? resolve(options.bundledPackageDirectory) : "";
  // One source is enough. With just a bundled release, `download` throws for lack of a fetch
  // function and `obtain` goes on to the bundle.
  if (!fetchImpl && !localPackagePath && !bundled) {
    throw new TypeError("A trusted OV Corda driver fetch implementation is required.");
  }
  // Checked at creation, because a wrong address found during the download would be hidden by the
  // fallback to the bundled release. A local package needs no address.
  if (!localPackagePath) parsedHttpsUrl(manifestUrl);
  let running: Promise<DriverInstallation> | null = null;

  async function download(folder: () => Promise<string>): Promise<DriverRelease> {
    if (!fetchImpl) throw new Error("The OV Corda driver download service is unavailable.");
    const manifest = await fetchDriverManifest(fetchImpl, manifestUrl);
    // The folder is requested after the manifest has been accepted, so a failed manifest request
    // leaves no folder behind.
    const archivePath = join(await folder(), "ov-corda-driver.zip");
    await downloadPackage(fetchImpl, manifest, archivePath);
    return { archivePath, manifest };
  }

  async function obtain(folder: () => Promise<string>): Promise<DriverRelease & { source: string }> {
    if (localPackagePath) {
      return { ...(await localRelease(resolve(localPackagePath))), source: "local-development" };
    }
    try {
      return { ...(await download(folder)), source: "orvanta-r2" };
    } catch (error) {
      // Applies to every download failure, including a wrong size or digest, not just to an
      // unreachable server. If the bundled release fails as well, its error is the one reported.
      if (!bundled) throw error;
      return { ...(await loadBundledRelease(bundled)), source: "bundled-fallback" };
    }
  }

  async function acquire(): Promise<DriverInstallation> {
    if (host.platform !== "win32") return { status: "unsupported-platform" };
    if (host.arch !== "x64") return { status: "unsupported-architecture" };
    if (!windowsEqualizerSupported(host.release)) {
      return {
        status: "unsupported-windows-version",
        windowsBuild: windowsBuild(host.release),
        minimumWindowsBuild: WINDOWS_EQUALIZER_MIN_BUILD,
      };
    }
    let folder = "";
    try {
      const { archivePath, manifest, source } = await obtain(async () => {
        // Stored in the outer variable before the download starts, so that `finally` can remove
        // the folder even if `obtain` fails and returns nothing.
        folder = await mkdtemp(join(tmpdir(), "ov-corda-download-"));
        return folder;
      });
      const answer = (await runJsonScript(host, dryRun ? VERIFY : INSTALL, [
        "-Action",
        dryRun ? "verify" : "install",
        "-ArchivePath",
        archivePath,
        "-ExpectedSha256",
        manifest.sha256,
        "-ExpectedSetupVersion",
        manifest.setupVersion,
      ])) as Partial<DriverInstallation> | null;
      // The script may answer without a status; the action then decides it. An answer of just
      // `restartRequired: true` to an installation gives "installed". The version comes from the
      // manifest, not from the answer.
      return {
        status: String(answer?.status || (dryRun ? "verified" : "installed")),
        version: manifest.version,
        restartRequired: Boolean(answer?.restartRequired),
        dryRun,
        source,
      };
    } catch (error) {
      throw moduleError(error, SCRIPT);
    } finally {
      // The name is empty if nothing was downloaded, so local and bundled packages stay in place.
      // A failed removal is ignored, since it would otherwise replace the result or the original
      // error.
      if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {});
    }
  }

  return Object.freeze({
    /** Installs the driver. Calls made while it is running get the same result. */
    acquire() {
      // The promise is stored before control returns to the caller, so a second call can't start
      // its own run. It is cleared after a failure too, which lets a later call try again.
      running ??= acquire().finally(() => {
        running = null;
      });
      return running;
    },
  });
}

/**
 * Builds the manifest from the file itself: the digest and size describe whatever is there, and
 * the versions are fixed. A missing file is reported like an empty or oversized one.
 */
async function localRelease(archivePath: string): Promise<DriverRelease> {
  const size = await fileSize(archivePath, DRIVER_MAX_PACKAGE_BYTES).catch(() => 0);
  if (!size) throw new Error("The local OV Corda driver package is invalid.");
  return {
    archivePath,
    manifest: {
      schemaVersion: 1,
      product: "ov-corda",
      architecture: "x64",
      version: "1.0.9.0",
      setupVersion: "1.0.9.0",
      sha256: await sha256File(archivePath),
      size,
      url: "local-development-package",
    },
  };
}
