/*
 * Fetches the driver's manifest and then the package that it describes. Both requests check the
 * address they ended at, limit the bytes they read and share one deadline between the request and
 * its body. The manifest's address, size and digest decide what is requested and accepted as the
 * package, which stays in memory until it has passed.
 */
import { createHash } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { type Fetch, readLimited } from "../network";
import {
  DRIVER_MAX_MANIFEST_BYTES,
  type DriverManifest,
  parsedHttpsUrl,
  validateDriverManifest,
} from "./manifest";

const MANIFEST_TIMEOUT_MS = 10_000;
const PACKAGE_TIMEOUT_MS = 60_000;

export async function fetchDriverManifest(
  fetchImpl: Fetch,
  url: string,
  timeout = MANIFEST_TIMEOUT_MS,
): Promise<DriverManifest> {
  return validateDriverManifest(
    await withTimeout(timeout, "OV Corda driver service timed out.", async (signal) => {
      const response = await get(fetchImpl, url, "application/json", signal);
      if (!response.ok) throw new Error(`OV Corda driver service is unavailable (HTTP ${response.status}).`);
      const body = await readResponseBytes(response, DRIVER_MAX_MANIFEST_BYTES, "manifest");
      return JSON.parse(new TextDecoder().decode(body));
    }),
  );
}

/** Downloads the package. Writes it only if it matches the manifest. */
export async function downloadPackage(
  fetchImpl: Fetch,
  manifest: DriverManifest,
  destination: string,
  timeout = PACKAGE_TIMEOUT_MS,
): Promise<void> {
  const body = await withTimeout(timeout, "OV Corda driver download timed out.", async (signal) => {
    const response = await get(fetchImpl, manifest.url, "application/zip", signal);
    if (!response.ok) throw new Error(`OV Corda driver download failed (HTTP ${response.status}).`);
    // A missing header gives 0 and skips this check, which merely saves reading a body of the
    // wrong size. The checks after reading apply regardless.
    const announced = Number(response.headers.get("content-length"));
    if (announced && announced !== manifest.size) {
      // The body won't be read, so it is cancelled. An error from that must not replace the one
      // thrown next.
      response.body?.cancel().catch(() => {});
      throw new Error("OV Corda driver download size does not match its signed release metadata.");
    }
    return readResponseBytes(response, manifest.size, "package");
  });
  // Reading already stops at too many bytes, so this mainly catches a body that ended early.
  if (body.length !== manifest.size) {
    throw new Error("OV Corda driver download is incomplete or unexpectedly large.");
  }
  if (createHash("sha256").update(body).digest("hex") !== manifest.sha256) {
    throw new Error("OV Corda driver download failed SHA-256 verification.");
  }
  // "wx" makes the write fail if the path already exists, so no existing file is overwritten.
  await writeFile(destination, body, { flag: "wx" });
}

export function readResponseBytes(response: Response, maximumBytes: number, label: string) {
  return readLimited(response, maximumBytes, () => {
    throw new Error(`OV Corda driver ${label} is unexpectedly large.`);
  });
}

/** Sends a request. The address after redirects must be on the trusted host too. */
async function get(fetchImpl: Fetch, url: string, type: string, signal: AbortSignal): Promise<Response> {
  const response = await fetchImpl(url, { cache: "no-store", headers: { Accept: type }, signal });
  // Runs before the body is read. A response without an address is judged by the requested one.
  parsedHttpsUrl(response.url || url);
  return response;
}

async function withTimeout<Result>(
  timeout: number,
  message: string,
  task: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const signal = AbortSignal.timeout(timeout);
  try {
    // Needs `await`, or a rejection would miss the `catch`.
    return await task(signal);
  } catch (error) {
    // Once the deadline has passed, whatever error the task raised is reported as a timeout.
    throw signal.aborted ? new Error(message) : error;
  }
}
