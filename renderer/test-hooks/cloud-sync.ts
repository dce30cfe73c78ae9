/*
 * Runs profile syncs against the in-memory account from `openAccountDesk` and returns what the
 * profile, its stored copy and its row held at each step. The steps share one desk and depend on
 * their order: A is uploaded first, B arrives in the download step, and later steps continue with
 * what these have left. The lighting mode tells the versions of a profile apart. To act in the
 * middle of a pass, a step holds a request, starts the sync without awaiting it, changes something
 * and releases the request.
 */
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { type AccountDesk, modeOf, openAccountDesk } from "./account-desk";

const A = "cloud-test-a";
const B = "cloud-test-b";
const RACE = "cloud-test-race";
/** A time from a local clock that is behind the server's. */
const LONG_AGO = "2000-01-01T00:00:00.000Z";

/** Test hooks for syncing profiles with an account despite network problems and other clients. */
export function cloudSyncHooks(context: TestHooksContext) {
  const { auth } = context.state;
  const timerIsSet = () => auth.syncTimer !== null;

  async function upload({ sync, add, edit, activate, ...desk }: AccountDesk) {
    add(A, "Cloud A", 0);
    activate(A);
    edit(A, 2);
    await sync();
    const afterUpload = {
      rows: desk.rows.length,
      synced: desk.isSynced(A),
      revision: desk.local(A)?.cloudRevision ?? 0,
      payloadSelects: desk.stats.payloadSelects,
    };
    const since = desk.count();
    await sync();
    const { payloadFetches, inserts, updates } = since();
    return {
      afterUpload,
      idle: { payloadFetches, writes: inserts + updates, stillSynced: desk.isSynced(A) },
    };
  }

  /** Edits a profile while the server's answer to the previous edit is on its way. */
  async function editDuringUpload({ local, row, stored, ...desk }: AccountDesk) {
    // The signature has to be taken now: `edit` returns the live profile, which the edit to mode 4
    // changes.
    const accepted = context.profileCloudSignature(desk.edit(A, 3));
    const upload = desk.hold("writeResponse");
    const pass = desk.sync();
    await upload.begins("The delayed upload did not start.");
    // This time is older than that of the previous edit, so a comparison of times would favour
    // mode 3. Only the content shows that mode 4 is new.
    desk.edit(A, 4, LONG_AGO);
    desk.save();
    upload.release();

    // `await pass` comes first in the object, so the values after it are read when the pass has
    // ended.
    const inFlight = {
      pendingResult: await pass,
      localMode: modeOf(local(A)?.data),
      cloudMode: modeOf(row(A)?.payload),
      synced: desk.isSynced(A),
      syncError: desk.isInError(A),
      storedMode: modeOf(stored(A)?.data),
      baselinePersisted:
        stored(A)?.cloudSignatureDigest === context.cloudSignatureDigest(accepted) &&
        stored(A)?.cloudSignature === undefined,
      followupScheduled: timerIsSet(),
    };
    const since = desk.count();
    // No sync is requested here. The follow-up has to come from the page's own timer, and `begins`
    // throws if it takes longer than five seconds.
    const followup = desk.hold("writeResponse");
    await followup.begins("The follow-up upload did not start.");
    followup.release();
    const followupResult = await auth.syncPromise;
    const { inserts, updates, payloadFetches } = since();
    return {
      ...inFlight,
      followupResult,
      followupWrites: inserts + updates,
      followupPayloadFetches: payloadFetches,
      settledMode: modeOf(row(A)?.payload),
      settledSynced: desk.isSynced(A),
      timerAfterSettling: auth.syncTimer,
    };
  }

  /** Lets another client create the same profile between this client's listing and its insert. */
  async function collide({ local, row, ...desk }: AccountDesk) {
    desk.add(RACE, "Older local profile", 1, LONG_AGO);
    // The row isn't in `rows` yet, so the listing can't show it. Modes 1 and 8 tell which version
    // both sides end up with.
    desk.next.competingInsert = desk.rowFromElsewhere(RACE, "Other client's profile", 8);
    const since = desk.count();
    const result = await desk.sync();
    const { inserts, updates, payloadFetches } = since();
    return {
      result,
      localMode: modeOf(local(RACE)?.data),
      localName: local(RACE)?.name,
      cloudMode: modeOf(row(RACE)?.payload),
      synced: desk.isSynced(RACE),
      revision: local(RACE)?.cloudRevision ?? 0,
      syncError: desk.isInError(RACE),
      inserts,
      updates,
      payloadFetches,
    };
  }

  /** Edits a profile that was deleted elsewhere, while another one is downloading. */
  async function editDuringDownload({ local, row, ...desk }: AccountDesk) {
    desk.rows.push(desk.rowFromElsewhere(B, "Cloud B", 7));
    // If the deletion leaves A at revision 4, for example, then a single write that revives it
    // leads to 5.
    const deletion = desk.deleteElsewhere(A);
    const since = desk.count();
    const download = desk.hold("payloadResponse");
    const pass = desk.sync();
    await download.begins("The delayed payload fetch did not start.");
    desk.edit(A, 5, LONG_AGO);
    desk.save();
    download.release();

    const result = await pass;
    const { inserts, updates, payloadFetches } = since();
    return {
      lateDeletion: {
        result,
        activeId: context.state.activeProfileId,
        localMode: modeOf(local(A)?.data),
        storedMode: modeOf(desk.stored(A)?.data),
        cloudMode: modeOf(row(A)?.payload),
        revived: row(A)?.deleted_at === null,
        revisionAdvanced: row(A)?.revision === deletion + 1,
        synced: desk.isSynced(A),
        syncError: desk.isInError(A),
        inserts,
        updates,
        payloadFetches,
      },
      afterDownload: {
        payloadFetches,
        present: local(B) !== undefined,
        lightingMode: modeOf(local(B)?.data),
        synced: desk.isSynced(B),
      },
    };
  }

  /** Reverts an edit that waits for its upload. */
  async function revertInQueue({ local, row, ...desk }: AccountDesk, isDeletedElsewhere: boolean) {
    // A gets a new mode so that its upload occupies the queue while B waits. With A at 5, this run
    // sets 6 and the next one 7.
    desk.edit(A, Number(modeOf(local(A)?.data)) + 1);
    desk.edit(B, 8);
    if (isDeletedElsewhere) desk.deleteElsewhere(B);
    // Read after the deletion, so that the deletion's own change doesn't count as a write of this
    // client.
    const revision = row(B)?.revision;
    const since = desk.count();
    const upload = desk.hold("writeResponse");
    const pass = desk.sync();
    await upload.begins("The queue's first upload did not start.");
    // Mode 7 is what B was downloaded with, so its edit to 8 is undone before its turn comes.
    desk.edit(B, 7);
    desk.save();
    upload.release();

    const result = await pass;
    const { inserts, updates, payloadFetches } = since();
    return {
      result,
      deleted: row(B)?.deleted_at !== null,
      localMode: modeOf(local(B)?.data),
      storedMode: modeOf(desk.stored(B)?.data),
      cloudMode: modeOf(row(B)?.payload),
      revisionUnchanged: row(B)?.revision === revision,
      activeId: context.state.activeProfileId,
      synced: local(B) ? desk.isSynced(B) : null,
      syncError: desk.isInError(B),
      writes: inserts + updates,
      payloadFetches,
      followupScheduled: timerIsSet(),
    };
  }

  // Each count is 0 or 1. A missing row and a row with a deletion time both count as not live,
  // since only `null` matches.
  const copiesOf = (id: string, { local, stored, row }: AccountDesk) => ({
    localCopies: Number(local(id) !== undefined),
    storedCopies: Number(stored(id) !== undefined),
    liveRows: Number(row(id)?.deleted_at === null),
  });

  async function deleteElsewhere(desk: AccountDesk) {
    desk.deleteElsewhere(A);
    await desk.sync();
    const { localCopies, liveRows } = copiesOf(A, desk);
    return { localCopies, resurrected: liveRows };
  }

  /** Deletes a profile before its insert has reached the server. */
  async function deleteDuringFirstUpload(desk: AccountDesk) {
    const id = "cloud-delete-first";
    // Syncs pending changes first, so that the held request is the new profile's insert.
    await desk.sync();
    desk.add(id, "Delete during first upload", 2);
    const upload = desk.hold("writeRequest");
    const pass = desk.sync();
    await upload.begins("The first upload did not start.");
    // `delete` wraps its promise in an object, so this waits only for the confirmation. Awaiting
    // the deletion itself here could block forever, because the upload is still held.
    const deletion = await desk.delete(id);
    upload.release();
    await pass;
    const result = await deletion.result;
    await desk.sync();
    return { result, ...copiesOf(id, desk) };
  }

  /** Requests a sync while a deletion is on its way. */
  async function syncDuringDeletion(desk: AccountDesk, fails: boolean) {
    const id = `cloud-delete-pending-${fails}`;
    desk.add(id, "Pending delete", 2);
    await desk.sync();
    desk.edit(id, 3);
    // A failing deletion is stopped before it reaches the table. Otherwise the table has already
    // changed and only the answer is late.
    const request = fails
      ? desk.hold("writeRequest", "Simulated deletion failure")
      : desk.hold("writeResponse");
    const deletion = await desk.delete(id);
    await request.begins("The deletion did not start.");

    const since = desk.count();
    const blockedResult = await desk.sync();
    const requestsWhileDeleting = Object.values(since()).reduce((sum, count) => sum + count, 0);
    // Scheduling is allowed only for the end of the deletion, to see whether the blocked sync is
    // made up for.
    auth.suppressCloudSync = false;
    request.release();
    const result = await deletion.result;
    const followupScheduled = timerIsSet();
    context.forgetCloudSync();
    auth.suppressCloudSync = true;
    const settled = await desk.sync();
    return {
      result,
      blockedResult,
      requestsWhileDeleting,
      followupScheduled,
      settled,
      ...copiesOf(id, desk),
      cloudMode: modeOf(desk.row(id)?.payload),
      synced: fails ? desk.isSynced(id) : null,
    };
  }

  return {
    async verifyCloudSyncRoundTrip() {
      const desk = await openAccountDesk(context);
      try {
        // Properties are evaluated in order, and each `await` ends one step before the next
        // begins.
        return {
          ...(await upload(desk)),
          inFlight: await editDuringUpload(desk),
          collision: await collide(desk),
          ...(await editDuringDownload(desk)),
          queuedReverts: [await revertInQueue(desk, false), await revertInQueue(desk, true)],
          afterTombstone: await deleteElsewhere(desk),
          afterFirstDelete: await deleteDuringFirstUpload(desk),
          pendingDeletes: [await syncDuringDeletion(desk, false), await syncDuringDeletion(desk, true)],
          stats: { ...desk.stats },
        };
      } finally {
        // Also releases requests that a failed step still holds, and puts the page's own state
        // back.
        await desk.close();
      }
    },
  };
}
