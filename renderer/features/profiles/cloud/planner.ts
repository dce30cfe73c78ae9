/**
 * Decides what each profile needs, from lists without settings. The server gives a row a new revision whenever its
 * content changes: a row whose revision is known here needn't be downloaded again.
 */

export const CLOUD_PROFILE_ACTIONS = Object.freeze({
  /** Both sides hold the same. */
  CONFIRM: "confirm",
  UPLOAD: "upload",
  /** Only the row's content can tell. */
  RESOLVE: "resolve",
  /** It was deleted on another computer. */
  REMOVE: "remove",
  /** It was made on another computer. */
  CREATE: "create",
});

export type CloudProfileAction = (typeof CLOUD_PROFILE_ACTIONS)[keyof typeof CLOUD_PROFILE_ACTIONS];

export interface LocalSyncDescriptor {
  readonly key: string;
  /** Of the row that both sides last agreed on. */
  readonly revision: unknown;
  /** Digest of what both sides last agreed on, or nothing. */
  readonly knownSignature: string;
  readonly currentSignature: string;
  /** It last agreed with a row of this very account. */
  readonly ownsCloudRow: boolean;
  /** It may be uploaded. */
  readonly syncable: boolean;
  /** It may take the account's copy. */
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
  /** A write may replace this revision only; zero: it may only create. */
  readonly revision: number;
}

export interface CloudProfilePlan {
  readonly actions: PlannedAction[];
  /** Of the rows whose content is needed. */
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
  for (const profile of local) {
    const row = rows.get(profile.key);
    plan(profile.key, actionFor(profile, row), row);
  }
  for (const row of remote) {
    if (!known.has(row.key) && !row.deleted) plan(row.key, CREATE, row);
  }
  const needPayload = actions.filter(({ action }) => action === RESOLVE || action === CREATE);
  return { actions, payloadKeys: [...new Set(needPayload.map(({ key }) => key))] };
}

function actionFor(
  profile: LocalSyncDescriptor,
  row: RemoteSyncDescriptor | undefined,
): CloudProfileAction | null {
  // A new computer's placeholder must not hide the account's profile, nor ever replace it.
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

/** The rows whose content the plan needs. */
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

/** How often the plan has each action. */
export function summarizeCloudProfilePlan({
  actions,
}: CloudProfilePlan): Partial<Record<CloudProfileAction, number>> {
  const counts: Partial<Record<CloudProfileAction, number>> = {};
  for (const { action } of actions) counts[action] = (counts[action] ?? 0) + 1;
  return counts;
}
