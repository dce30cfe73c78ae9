/**
 * Decides what each profile needs, based on lists without settings. The server gives a row a new revision
 * whenever its content changes. If its revision is known here, the row doesn't have to be downloaded again.
 */

export const CLOUD_PROFILE_ACTIONS = Object.freeze({
  /** Both sides have the same content. */
  CONFIRM: "confirm",
  UPLOAD: "upload",
  /** The row's content has to be compared. */
  RESOLVE: "resolve",
  /** The profile was deleted on another computer. */
  REMOVE: "remove",
  /** The profile was created on another computer. */
  CREATE: "create",
});

export type CloudProfileAction = (typeof CLOUD_PROFILE_ACTIONS)[keyof typeof CLOUD_PROFILE_ACTIONS];

export interface LocalSyncDescriptor {
  readonly key: string;
  /** Revision of the row at the last sync. */
  readonly revision: unknown;
  /** Checksum of the content at the last sync, or "". */
  readonly knownSignature: string;
  readonly currentSignature: string;
  /** True if it was last synced with a row of this account. */
  readonly ownsCloudRow: boolean;
  /** True if it may be uploaded. */
  readonly syncable: boolean;
  /** True if the account's copy may replace it. */
  readonly pullable: boolean;
}

export interface RemoteSyncDescriptor {
  readonly key: string;
  readonly revision: unknown;
  readonly deleted: boolean;
}

export interface PlannedAction {
  readonly key: string;
  readonly action: CloudProfileAction;
  /** The only revision that a write may replace; 0 means that it may only create a row. */
  readonly revision: number;
}

export interface CloudProfilePlan {
  readonly actions: PlannedAction[];
  /** Keys of the rows whose content is needed. */
  readonly payloadKeys: string[];
}

const { CONFIRM, UPLOAD, RESOLVE, REMOVE, CREATE } = CLOUD_PROFILE_ACTIONS;

export function planCloudProfileSync({
  local = [],
  remote = [],
}: {
  local?: readonly LocalSyncDescriptor[];
  remote?: readonly RemoteSyncDescriptor[];
}): CloudProfilePlan {
  const rows = new Map(remote.map((row) => [row.key, row]));
  const known = new Set(local.map(({ key }) => key));
  const actions: PlannedAction[] = [];
  const plan = (key: string, action: CloudProfileAction | null, row?: RemoteSyncDescriptor) => {
    if (action) actions.push({ key, action, revision: positiveRevision(row?.revision) });
  };
  // Profiles of other computers come first, so that copies made here get other names.
  for (const row of remote) {
    if (!known.has(row.key) && !row.deleted) plan(row.key, CREATE, row);
  }
  for (const profile of local) {
    const row = rows.get(profile.key);
    plan(profile.key, actionFor(profile, row), row);
  }
  const needPayload = actions.filter(({ action }) => action === RESOLVE || action === CREATE);
  return { actions, payloadKeys: [...new Set(needPayload.map(({ key }) => key))] };
}

function actionFor(
  profile: LocalSyncDescriptor,
  row: RemoteSyncDescriptor | undefined,
): CloudProfileAction | null {
  // A placeholder on a new computer must not hide or replace the account's profile.
  if (!profile.syncable) return profile.pullable && row && !row.deleted ? RESOLVE : null;
  if (!row) return UPLOAD;
  const isEdited = profile.currentSignature !== profile.knownSignature;
  if (row.deleted) return profile.ownsCloudRow && profile.knownSignature && isEdited ? UPLOAD : REMOVE;
  const revision = positiveRevision(row.revision);
  const knowsRow = profile.ownsCloudRow && revision > 0 && positiveRevision(profile.revision) === revision;
  if (!knowsRow) return RESOLVE;
  return isEdited ? UPLOAD : CONFIRM;
}

function positiveRevision(value: unknown): number {
  const revision = Number(value);
  return Number.isSafeInteger(revision) && revision > 0 ? revision : 0;
}

/** Returns the rows whose content the plan needs. */
export function cloudProfilePayloadTargets<Row>(
  { payloadKeys }: CloudProfilePlan,
  rows: readonly Row[],
  keyOf: (row: Row) => string,
): Row[] {
  if (typeof keyOf !== "function") {
    throw new TypeError("cloudProfilePayloadTargets requires a key function for the given rows.");
  }
  const needed = new Set(payloadKeys);
  return rows.filter((row) => needed.has(keyOf(row)));
}

/** Returns how often the plan contains each action. */
export function summarizeCloudProfilePlan({
  actions,
}: CloudProfilePlan): Partial<Record<CloudProfileAction, number>> {
  const counts: Partial<Record<CloudProfileAction, number>> = {};
  for (const { action } of actions) counts[action] = (counts[action] ?? 0) + 1;
  return counts;
}
