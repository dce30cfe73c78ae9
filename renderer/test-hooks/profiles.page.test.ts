import { beforeEach, expect, test } from "vitest";
import { openProfilesDesk } from "../features/profiles/test/profiles-desk";
import { wireTestHooks } from "../studio/wiring/test-hooks";
import { createTestHooks } from ".";

const OV75 = "VE75VIRADU";
const OV61 = "DT61USQMHMHEARGB";

beforeEach(() => localStorage.clear());

async function openStudio() {
  const studio = await openProfilesDesk();
  return { ...studio, hooks: createTestHooks(wireTestHooks(studio)) };
}

test("each model has its own settings, and a placeholder profile stays one after an edit", async () => {
  const { hooks } = await openStudio();
  hooks.applyProfile({ ...hooks.profile(), triggers: [[1, { mode: 0, travel: 15 }]] });
  const empty = { triggers: 0, keyMaps: 0, keyColors: 0 };
  expect(hooks.verifyDefaultProfileIsolation(OV61)).toEqual({
    ...empty,
    layout: OV61,
    needsDeviceSeed: true,
    isLive: false,
  });
  expect(hooks.verifyDefaultProfileIsolation(OV75)).toEqual({
    ...empty,
    triggers: 1,
    layout: OV75,
    needsDeviceSeed: false,
    isLive: true,
  });

  const { id, data } = await hooks.switchProfileLayout(OV61);
  expect([id, data.layout, data.triggers]).toEqual([`default:${OV61}`, OV61, []]);
  const edit = await hooks.verifyOfflineEditKeepsDeviceSeed(OV61);
  expect(edit).toEqual({
    placeholder: true,
    changed: true,
    savedMode: edit.expectedMode,
    expectedMode: expect.any(Number),
    needsDeviceSeed: true,
    storedNeedsDeviceSeed: true,
  });
});

test("profiles stay in sync despite network failures and changes by other clients", async () => {
  const { hooks } = await openStudio();
  const before = hooks.profileStore();
  const result = await hooks.verifyCloudSyncRoundTrip();
  expect(result).toMatchObject({
    afterUpload: { rows: 1, synced: true, revision: 1, payloadSelects: 0 },
    idle: { payloadFetches: 0, writes: 0, stillSynced: true },
    inFlight: {
      pendingResult: false,
      localMode: 4,
      cloudMode: 3,
      synced: false,
      syncError: false,
      storedMode: 4,
      baselinePersisted: true,
      followupScheduled: true,
      followupResult: true,
      followupWrites: 1,
      followupPayloadFetches: 0,
      settledMode: 4,
      settledSynced: true,
      timerAfterSettling: null,
    },
    collision: {
      result: true,
      localMode: 8,
      localName: "Other client's profile",
      cloudMode: 8,
      synced: true,
      revision: 1,
      syncError: false,
      inserts: 1,
      updates: 0,
      payloadFetches: 1,
    },
    lateDeletion: {
      result: true,
      activeId: "cloud-test-a",
      localMode: 5,
      storedMode: 5,
      cloudMode: 5,
      revived: true,
      revisionAdvanced: true,
      synced: true,
      syncError: false,
      inserts: 0,
      updates: 1,
      payloadFetches: 1,
    },
    afterDownload: { payloadFetches: 1, present: true, lightingMode: 7, synced: true },
    queuedReverts: [
      {
        result: true,
        deleted: false,
        localMode: 7,
        storedMode: 7,
        cloudMode: 7,
        revisionUnchanged: true,
        activeId: "cloud-test-a",
        synced: true,
        syncError: false,
        writes: 1,
        payloadFetches: 0,
        followupScheduled: false,
      },
      {
        result: true,
        deleted: true,
        localMode: null,
        storedMode: null,
        cloudMode: null,
        revisionUnchanged: true,
        activeId: "cloud-test-a",
        synced: null,
        syncError: false,
        writes: 1,
        payloadFetches: 0,
        followupScheduled: false,
      },
    ],
    afterTombstone: { localCopies: 0, resurrected: 0 },
    afterFirstDelete: { result: true, localCopies: 0, storedCopies: 0, liveRows: 0 },
    pendingDeletes: [
      {
        result: true,
        blockedResult: false,
        requestsWhileDeleting: 0,
        followupScheduled: true,
        settled: true,
        localCopies: 0,
        storedCopies: 0,
        liveRows: 0,
        cloudMode: null,
        synced: null,
      },
      {
        result: false,
        blockedResult: false,
        requestsWhileDeleting: 0,
        followupScheduled: true,
        settled: true,
        localCopies: 1,
        storedCopies: 1,
        liveRows: 1,
        cloudMode: 3,
        synced: true,
      },
    ],
  });
  // The page and the browser's storage have the user's own profiles again.
  expect(hooks.profileStore()).toEqual(before);
  const stored = JSON.parse(localStorage.getItem("ov-he-studio-profiles-v1") ?? "{}");
  expect(stored.profiles).toEqual(before.profiles);
});
