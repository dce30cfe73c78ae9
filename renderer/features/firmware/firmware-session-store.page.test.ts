/*
 * Runs the session store against the browser's real IndexedDB. The tests cover a reload, records
 * that fail the check, and a database that fails or disappears. They share one database, so it is
 * emptied before each test and the spies are removed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { NewFirmwareSession } from "../../core/state/firmware";
import { createFirmwareSessionStore } from "./firmware-session-store";

/**
 * A session that passes the store's check: the digest has 64 lowercase hex digits, and targetSize
 * equals the 4 bytes of the image.
 */
const SESSION: NewFirmwareSession = {
  createdAt: 1,
  mode: "update",
  stage: "prepared",
  targetId: "ov75he",
  targetBModel: "VE75VIRADU",
  targetVersion: "3.22.13",
  targetSha256: "ab".repeat(32),
  targetSize: 4,
  selectedLayout: "VE75VIRADU",
  identityStatus: "exact",
  appModelBefore: "VE75VIRADU",
  versionBefore: "3.21.08",
  productIdBefore: 0xc365,
  firmwareBytes: Uint8Array.of(1, 2, 3, 4).buffer,
  backupBlob: new Blob(["backup"]),
  localProfileSnapshot: { layout: "VE75VIRADU" },
  postFlashPolicy: "factory-safe-v1",
  restoreSettings: false,
  settingsRestored: false,
  restoredProfileFields: [],
  lastError: "",
};

/** Stores a record as another version of Studio or a damaged disk may have left it. */
async function putRecord(patch: object): Promise<void> {
  const database = await new Promise<IDBDatabase>((resolve) => {
    // No upgrade handler is set, so the object store must exist already. The store's earlier calls
    // have created it.
    const request = indexedDB.open("ov-he-firmware-update", 1);
    request.onsuccess = () => resolve(request.result);
  });
  await new Promise<void>((resolve) => {
    const transaction = database.transaction("sessions", "readwrite");
    transaction.objectStore("sessions").put({ ...SESSION, id: "active", schemaVersion: 1, ...patch });
    transaction.oncomplete = () => resolve();
  });
  // A connection left open could block the deletion of the database in a later test.
  database.close();
}

beforeEach(async () => {
  await createFirmwareSessionStore().clear();
});

afterEach(() => {
  vi.restoreAllMocks();
});

test("a reloaded page finds the update, its image and its backup as last saved", async () => {
  const store = createFirmwareSessionStore();
  await expect(store.update({ stage: "flashing" })).rejects.toThrow("No firmware recovery session exists.");
  await store.write(SESSION);
  // If two changes are made at once, both are saved.
  await Promise.all([store.update({ stage: "flashing" }), store.update({ lastError: "cable" })]);

  // A second store shares no memory with the first, so what it returns comes from the database.
  const reloaded = createFirmwareSessionStore();
  const session = await reloaded.read();
  expect(session).toMatchObject({
    ...SESSION,
    backupBlob: expect.any(Blob),
    stage: "flashing",
    lastError: "cable",
  });
  // The image and the backup are compared by content here, because the match above only proves
  // that the backup is a Blob.
  expect(new Uint8Array(session?.firmwareBytes ?? new ArrayBuffer(0))).toEqual(Uint8Array.of(1, 2, 3, 4));
  expect(await session?.backupBlob?.text()).toBe("backup");
  await reloaded.clear();
  expect(await store.read()).toBeNull();
});

// Each patch breaks one condition. The empty image comes with a size of 0, which switches the size
// comparison off, so that only the rule against empty images can refuse it.
test.each([
  ["a digest in capitals", { targetSha256: "AB".repeat(32) }],
  ["an image that isn't whole", { firmwareBytes: new ArrayBuffer(3) }],
  ["no image", { firmwareBytes: new ArrayBuffer(0), targetSize: 0 }],
  ["no target", { targetId: "" }],
  ["an unknown stage", { stage: "complete" }],
])("%s is neither stored nor read", async (_name, patch) => {
  const store = createFirmwareSessionStore();
  await store.write(SESSION);
  const damaged = { ...SESSION, ...patch } as NewFirmwareSession;
  await expect(store.write(damaged)).rejects.toThrow("Firmware recovery session is incomplete.");
  // The check comes before the database is touched, so the good record is still there. The damaged
  // one is then put in directly, to show that reading checks as well.
  expect(await store.read()).toMatchObject({ stage: "prepared" });
  await putRecord(patch);
  expect(await store.read()).toBeNull();
});

test("the database is opened again after a failure, and after the browser has closed it", async () => {
  const store = createFirmwareSessionStore();
  // Only the first attempt to open fails. The second write succeeds only if the store doesn't hold
  // on to that failure.
  vi.spyOn(indexedDB, "open").mockImplementationOnce(() => {
    throw new DOMException("The disk is full.", "QuotaExceededError");
  });
  await expect(store.write(SESSION)).rejects.toThrow("Free some disk space");
  await store.write(SESSION);
  await new Promise((resolve) => {
    // Success is reported only after the open connections are closed, so the store has to let go
    // of its own. The read that follows opens a new, empty database.
    indexedDB.deleteDatabase("ov-he-firmware-update").onsuccess = resolve;
  });
  expect(await store.read()).toBeNull();
  await store.write(SESSION);
});
