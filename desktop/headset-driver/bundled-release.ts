import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { DRIVER_MAX_MANIFEST_BYTES, type DriverManifest, validateDriverManifest } from "./manifest";

export interface DriverRelease {
  readonly archivePath: string;
  readonly manifest: DriverManifest;
}

/**
 * Returns the driver that is included in the app. It is checked each time, because other programs may be able to write
 * to its folder.
 */
export async function loadBundledRelease(directory: string): Promise<DriverRelease> {
  if (!directory) throw new Error("No bundled OV Corda driver release is configured.");
  const manifestPath = join(directory, "latest.json");
  if (!(await fileSize(manifestPath, DRIVER_MAX_MANIFEST_BYTES))) {
    throw new Error("The bundled OV Corda driver manifest is invalid.");
  }
  const manifest = validateDriverManifest(JSON.parse(await readFile(manifestPath, "utf8")));
  const name = new URL(manifest.url).pathname.split("/").at(-1) ?? "";
  const archivePath = join(directory, name);
  if ((await fileSize(archivePath, manifest.size)) !== manifest.size) {
    throw new Error("The bundled OV Corda driver package size does not match its release metadata.");
  }
  if ((await sha256File(archivePath)) !== manifest.sha256) {
    throw new Error("The bundled OV Corda driver package failed SHA-256 verification.");
  }
  return { archivePath, manifest };
}

/** Returns a file's size, or 0 if it isn't a file, is empty or is too large. */
export async function fileSize(path: string, limit: number): Promise<number> {
  const facts = await stat(path);
  return facts.isFile() && facts.size <= limit ? facts.size : 0;
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const chunk of createReadStream(path)) hash.update(chunk);
  return hash.digest("hex");
}
