import { lastingStorage } from "../../core/lasting-storage";
import type { CleanupIdentity } from "../../core/state/view";
import type { FirmwareMapping, KeyLayer } from "../../devices/he-keyboard/sdk-types";

/**
 * The backup of what the keys did before Clean up mode paused them. It is in the browser's storage, because the
 * keyboard no longer has these actions and the page may close or crash at any moment. There are two copies, each with a
 * checksum.
 */

export const PRIMARY_RECOVERY_KEY = "ov-he-cleanup-recovery-v2";
export const SHADOW_RECOVERY_KEY = "ov-he-cleanup-recovery-v2-shadow";

export function isSameKeyboard(one: CleanupIdentity | null, other: CleanupIdentity | null): boolean {
  const parts = ({ layout = "", vendorId = 0, productId = 0 }: CleanupIdentity) =>
    [layout, Number(vendorId), Number(productId)].join();
  return one !== null && other !== null && parts(one) === parts(other);
}

/** Actions by layout index, in ascending order. */
export type MappingEntries = readonly (readonly [index: number, mapping: FirmwareMapping])[];

export interface CleanupRecoveryRecord {
  readonly version: 2;
  readonly id: string;
  /** Progress on the keyboard, for information only. The keys are always restored. */
  readonly status: "prepared" | "locking-main" | "locking-fn" | "active" | "restoring-main" | "restoring-fn";
  /** Milliseconds since the epoch. */
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly identity: CleanupIdentity;
  readonly layers: Readonly<Record<KeyLayer, MappingEntries>>;
}

export interface CleanupRecoveryStore {
  /** Returns the newest complete copy, or null if there is none. */
  read(): CleanupRecoveryRecord | null;
  /** Stores both copies. Throws if they can't be read back. */
  write(record: CleanupRecoveryRecord): CleanupRecoveryRecord;
  /** Deletes both copies. Throws if one still exists afterwards. */
  clear(): void;
}

export function createCleanupRecoveryStore({
  storage = pageStorage(),
  primaryKey = PRIMARY_RECOVERY_KEY,
  shadowKey = SHADOW_RECOVERY_KEY,
}: {
  storage?: typeof lastingStorage | null;
  primaryKey?: string;
  shadowKey?: string;
} = {}): CleanupRecoveryStore {
  const keys = [primaryKey, shadowKey];

  function copies(): (CleanupRecoveryRecord | null)[] {
    return keys.map((key) => decode(storage?.getItem(key) ?? null));
  }

  function read(): CleanupRecoveryRecord | null {
    try {
      const [primary = null, shadow = null] = copies();
      return primary && shadow ? (ageOf(shadow) > ageOf(primary) ? shadow : primary) : (primary ?? shadow);
    } catch {
      // The browser blocks its storage, so there is no backup in it.
      return null;
    }
  }

  return {
    read,

    write(record) {
      if (!storage) throw new Error("Recovery storage is unavailable. Clean up mode was not enabled.");
      const text = encode(record);
      try {
        for (const key of keys) storage.setItem(key, text);
      } catch (cause) {
        throw new Error("The browser's storage is too full for a backup. No key was changed.", { cause });
      }
      if (copies().some((copy) => copy?.id !== record.id)) {
        throw new Error("The keyboard backup could not be verified. Clean up mode was not enabled.");
      }
      return record;
    },

    clear() {
      for (const key of keys) storage?.removeItem(key);
      if (read()) throw new Error("The verified keyboard backup could not be cleared.");
    },
  };
}

/** Returns the page's storage. If a browser blocks it, even accessing the property throws. */
function pageStorage(): typeof lastingStorage | null {
  try {
    return globalThis.localStorage ? lastingStorage : null;
  } catch {
    return null;
  }
}

function ageOf({ updatedAt, createdAt }: CleanupRecoveryRecord): number {
  return updatedAt || createdAt || 0;
}

function encode(record: CleanupRecoveryRecord): string {
  const body = JSON.stringify(record);
  return JSON.stringify({ body, checksum: checksumOf(body) });
}

function decode(text: string | null): CleanupRecoveryRecord | null {
  if (!text) return null;
  try {
    const { body, checksum } = JSON.parse(text) as { body: unknown; checksum: unknown };
    if (typeof body !== "string" || checksum !== checksumOf(body)) return null;
    const record = JSON.parse(body) as CleanupRecoveryRecord;
    const layers = [record.layers?.default, record.layers?.fn];
    const whole = layers.every((layer) => Array.isArray(layer) && layer.length > 0);
    return record.version === 2 && record.identity && whole ? record : null;
  } catch {
    return null;
  }
}

/** Returns the FNV-1a hash of the text's 16-bit units. */
function checksumOf(text: string): string {
  let hash = 0x811c9dc5;
  for (let position = 0; position < text.length; position += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(position), 0x01000193);
  }
  return (hash >>> 0).toString(16).padStart(8, "0");
}
