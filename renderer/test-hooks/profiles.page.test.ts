import { beforeEach, expect, test } from "vitest";
import { createTestHooks } from "../dev-test-hooks";
import { openProfilesDesk } from "../features/profiles/test/profiles-desk";
import { wireTestHooks } from "../studio/wiring/test-hooks";

beforeEach(() => localStorage.clear());

test("profiles stay in agreement with the account through all that a network and other clients do", async () => {
  const desk = await openProfilesDesk();
  const hooks = createTestHooks(wireTestHooks(desk));
  const { profiles } = desk.state;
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
  expect(desk.state.profiles).toBe(profiles);
});
