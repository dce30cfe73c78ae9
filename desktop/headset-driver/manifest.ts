/*
 * Decides which driver manifests and addresses are accepted. Validation turns unknown data into a
 * new frozen object with normalized values, or throws at the first broken rule. The address check
 * is also used alone, for the configured address and for the one a response came from. The
 * permitted host is derived from the default manifest address, so both change together.
 */
import { ADDRESSES } from "../../renderer/addresses";

/** Address of the newest driver's manifest. */
export const DRIVER_MANIFEST_URL = ADDRESSES.driverManifest;
/** The only server that drivers may be downloaded from. */
export const DRIVER_DOWNLOAD_HOST = new URL(DRIVER_MANIFEST_URL).hostname;
export const DRIVER_MAX_PACKAGE_BYTES = 33_554_432;
export const DRIVER_MAX_MANIFEST_BYTES = 65_536;

export interface DriverManifest {
  readonly schemaVersion: 1;
  readonly product: "ov-corda";
  readonly architecture: "x64";
  readonly version: string;
  /** Version of the installer in the package. */
  readonly setupVersion: string;
  readonly sha256: string;
  readonly size: number;
  readonly url: string;
}

export function parsedHttpsUrl(value: unknown, expectedHost = DRIVER_DOWNLOAD_HOST): URL {
  const text = String(value);
  if (!URL.canParse(text)) throw new Error("OV Corda driver configuration contains an invalid URL.");
  const url = new URL(text);
  // The host must match exactly, so a subdomain is refused, as is an address with a user name or
  // password.
  if (url.protocol !== "https:" || url.hostname !== expectedHost || url.username || url.password) {
    throw new Error("OV Corda driver downloads must use the trusted Orvanta HTTPS host.");
  }
  return url;
}

export function validateDriverManifest(value: unknown): DriverManifest {
  const manifest = (value ?? {}) as Record<string, unknown>;
  // A missing field becomes empty text, which then fails the patterns below.
  const text = (name: string) => String(manifest[name] ?? "").trim();
  if (
    Number(manifest.schemaVersion) !== 1 ||
    manifest.product !== "ov-corda" ||
    manifest.architecture !== "x64"
  ) {
    throw new Error("OV Corda driver configuration is not compatible with this application.");
  }
  const version = text("version");
  const setupVersion = text("setupVersion");
  if (!/^\d+(\.\d+){2,3}$/.test(version) || !/^\d+(\.\d+){3}$/.test(setupVersion)) {
    throw new Error("OV Corda driver configuration contains an invalid version.");
  }
  // Later comparisons use Node's hex digests, which are in lower case.
  const sha256 = text("sha256").toLowerCase();
  if (!/^[0-9a-f]{64}$/.test(sha256)) {
    throw new Error("OV Corda driver configuration contains an invalid SHA-256 digest.");
  }
  const size = Number(manifest.size);
  if (!Number.isInteger(size) || size < 1 || size > DRIVER_MAX_PACKAGE_BYTES) {
    throw new Error("OV Corda driver package size is invalid.");
  }
  // Lists the fields one by one, so unknown ones in the input are dropped.
  return Object.freeze({
    schemaVersion: 1,
    product: "ov-corda",
    architecture: "x64",
    version,
    setupVersion,
    sha256,
    size,
    url: parsedHttpsUrl(manifest.url).href,
  });
}
