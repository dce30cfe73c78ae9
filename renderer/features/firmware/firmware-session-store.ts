/*
 * Keeps a single record under a fixed key in IndexedDB. Every public call goes through one queue,
 * so that a change which reads, merges and writes isn't mixed with another. The same check guards
 * both directions: a bad session is refused before it is stored, and a bad record reads as null.
 */
import { createDatabase } from "../../core/database";
import { FIRMWARE_STAGES, type FirmwareSession, type NewFirmwareSession } from "../../core/state/firmware";
import { SerialQueue } from "../../devices/hid/serial-queue";

/**
 * Stores the one update that is in progress, with its image, so that it survives a crash and needs no network. Every
 * change is read back.
 */
export interface FirmwareSessionStore {
  /** Returns the saved session. A damaged record counts as none. */
  read(): Promise<FirmwareSession | null>;
  write(session: NewFirmwareSession): Promise<FirmwareSession>;
  /**
   * Merges the patch into the saved session. Rejects if there is none, so write must come first.
   */
  update(patch: Partial<FirmwareSession>): Promise<FirmwareSession>;
  clear(): Promise<void>;
}

const KEY = "active";
const SCHEMA_VERSION = 1;

/** The browser's own message says what failed, but not what to do. */
const NOT_SAVED = "Couldn't save the update on this computer. Free some disk space, then try again.";

export function createFirmwareSessionStore(): FirmwareSessionStore {
  const queue = new SerialQueue();
  const transact = createDatabase({
    name: "ov-he-firmware-update",
    records: "sessions",
    keyPath: "id",
    purpose: "Firmware recovery",
  });

  async function read(): Promise<FirmwareSession | null> {
    const record: unknown = await transact("readonly", (sessions) => sessions.get(KEY));
    return isSession(record) ? record : null;
  }

  async function write(session: NewFirmwareSession): Promise<FirmwareSession> {
    // The fixed fields come after the spread, so they replace those of a session that was read
    // from the store, including its old time.
    const record = { ...session, id: KEY, schemaVersion: SCHEMA_VERSION, updatedAt: Date.now() };
    if (!isSession(record)) throw new Error("Firmware recovery session is incomplete.");
    // Only the browser's own errors get the advice about disk space. The original stays attached
    // as the cause; other errors pass through unchanged.
    await transact("readwrite", (sessions) => sessions.put(record)).catch((cause) => {
      throw cause instanceof DOMException ? new Error(NOT_SAVED, { cause }) : cause;
    });
    const stored = await read();
    if (!stored || essence(stored) !== essence(record)) {
      throw new Error("Firmware recovery session could not be verified after saving.");
    }
    return stored;
  }

  return {
    read: () => queue.run(read),
    write: (session) => queue.run(() => write(session)),
    // Uses the inner read and write. The public ones would queue up behind this task, which would
    // be waiting for them.
    update: (patch) =>
      queue.run(async () => {
        const session = await read();
        if (!session) throw new Error("No firmware recovery session exists.");
        return write({ ...session, ...patch });
      }),
    clear: () =>
      queue.run(async () => {
        await transact("readwrite", (sessions) => sessions.delete(KEY));
        if (await read()) throw new Error("Firmware recovery session could not be cleared.");
      }),
  };
}

/**
 * A targetSize that is 0 or absent accepts an image of any length but zero. Otherwise the lengths
 * must be equal: 3 bytes for a size of 4 are refused. Object.hasOwn keeps inherited names such as
 * "toString" from counting as stages.
 */
function isSession(record: unknown): record is FirmwareSession {
  const session = record as Partial<FirmwareSession> | undefined;
  const { targetSize = 0 } = session ?? {};
  const imageBytes = session?.firmwareBytes instanceof ArrayBuffer ? session.firmwareBytes.byteLength : 0;
  return (
    session?.id === KEY &&
    session.schemaVersion === SCHEMA_VERSION &&
    Boolean(session.targetId) &&
    /^[0-9a-f]{64}$/.test(session.targetSha256 ?? "") &&
    Object.hasOwn(FIRMWARE_STAGES, session.stage ?? "") &&
    imageBytes > 0 &&
    (targetSize === 0 || imageBytes === targetSize)
  );
}

/** Returns a text that differs if part of a session wasn't stored. */
function essence({ targetId, targetSha256, stage, firmwareBytes, backupBlob }: FirmwareSession): string {
  // The image and the backup count by size, not by content. A 4-byte image with a 6-byte backup
  // ends in ",4,6"; without a backup, it ends in ",4,0".
  return [targetId, targetSha256, stage, firmwareBytes.byteLength, backupBlob?.size ?? 0].join();
}
