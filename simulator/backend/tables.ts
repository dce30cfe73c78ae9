/*
 * Keeps the rows of each table in `memory` and applies the rules in `TABLES`. Inserts and updates
 * first refuse columns that only the server writes, then build the complete new row and pass it
 * through `#checked`, which tests the owner, the account and the table's own limits. Only the row
 * that comes back is stored, so a refused row leaves its former version in place. Stored rows are
 * replaced instead of edited, and their times come from `#now`, which keeps rising.
 */
import { Refusal } from "./failure";

export type Row = Record<string, unknown>;

interface Table {
  /** Columns that identify a row. No two rows have the same values in all of them. */
  readonly identity: readonly string[];
  /** Columns that only the server writes. */
  readonly given?: readonly string[];
  /** Highest number of rows in an account. The oldest deleted ones are removed first. */
  readonly rows?: number;
  /** Returns the columns that the server adds to a new row. */
  created(now: string): Row;
  /** Returns the row as it is stored. Throws if it isn't allowed. `former` is null for a new row. */
  check?(row: Row, former: Row | null, others: readonly Row[], now: string): Row;
}

const PROFILES_PER_MODEL = 20;
const PROFILES_PER_ACCOUNT = 200;
const DEVICES_PER_ACCOUNT = 100;
const PAYLOAD_BYTES = 262_144;
/**
 * A change in one of these columns raises the revision. Others, such as `last_applied_at`, can
 * change without doing so.
 */
const CONTENT = ["payload", "name", "schema_version", "deleted_at"];

/**
 * Compares by JSON text, so nested payloads are equal by value, but the order of their keys
 * counts.
 */
const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

function checkProfile(row: Row, former: Row | null, others: readonly Row[], now: string): Row {
  // Counts UTF-8 bytes instead of characters, so a payload with many non-ASCII letters reaches the
  // limit sooner.
  if (new TextEncoder().encode(JSON.stringify(row.payload)).length > PAYLOAD_BYTES) {
    throw new Refusal(400, "23514", "The profile is larger than an account can hold.");
  }
  // The limits apply only when a profile comes alive, either new or restored from deletion.
  // Otherwise a full account couldn't edit the profiles it has.
  if (!row.deleted_at && (!former || former.deleted_at)) {
    const alive = others.filter((other) => !other.deleted_at);
    if (alive.length >= PROFILES_PER_ACCOUNT) {
      throw new Refusal(400, "P0001", `An account can hold ${PROFILES_PER_ACCOUNT} profiles.`);
    }
    if (alive.filter(({ model_key }) => model_key === row.model_key).length >= PROFILES_PER_MODEL) {
      throw new Refusal(400, "P0001", `A device can have ${PROFILES_PER_MODEL} profiles.`);
    }
  }
  // A deleted profile keeps its row but loses its payload.
  const stored = row.deleted_at ? { ...row, payload: {} } : row;
  if (!former) return { ...stored, revision: 1, updated_at: now };
  const { revision, updated_at } = former;
  // Missing and null count as equal. Renaming a profile at revision 4 makes it 5 with a new time,
  // while changing only `last_applied_at` keeps both 4 and the former time.
  const isNews = CONTENT.some((column) => !same(row[column] ?? null, former[column] ?? null));
  return isNews
    ? { ...stored, revision: Number(revision) + 1, updated_at: now }
    : { ...stored, revision, updated_at };
}

/**
 * A known device can change even when the account is full. Only a new one is refused once there
 * are 100 others.
 */
function checkDevice(row: Row, former: Row | null, others: readonly Row[]): Row {
  if (former || others.length < DEVICES_PER_ACCOUNT) return row;
  throw new Refusal(400, "23514", `An account can hold ${DEVICES_PER_ACCOUNT} devices.`);
}

const TABLES: Readonly<Record<string, Table>> = {
  device_profiles: {
    identity: ["user_id", "peripheral_type", "model_key", "client_profile_id"],
    given: ["revision", "updated_at"],
    rows: PROFILES_PER_ACCOUNT,
    created: () => ({ avatar_path: null, deleted_at: null, last_applied_at: null }),
    check: checkProfile,
  },
  user_peripherals: {
    identity: ["user_id", "peripheral_type", "model_key"],
    given: ["first_connected_at"],
    created: (now) => ({ first_connected_at: now, last_connected_at: now }),
    check: checkDevice,
  },
  user_settings: { identity: ["user_id"], created: () => ({ schema_version: 1 }) },
};

/** The rows of all accounts. Users can see and change only their own. */
export class Tables {
  memory: Record<string, Row[]> = {};
  /** Time of the latest change. Each change gets a later time. */
  #latest = 0;

  constructor(
    readonly now: () => number,
    readonly userExists: (userId: string) => boolean,
  ) {}

  forget(userId: string): void {
    for (const [name, rows] of Object.entries(this.memory)) {
      this.memory[name] = rows.filter(({ user_id }) => user_id !== userId);
    }
  }

  select(name: string, userId: string | undefined, passes: (row: Row) => boolean): Row[] {
    return this.#of(name).filter((row) => row.user_id === userId && passes(row));
  }

  update(name: string, userId: string | undefined, passes: (row: Row) => boolean, change: Row): Row[] {
    this.#checkColumns(name, userId, change);
    // `select` finishes before the first replacement, so a changed row can't affect which rows
    // match.
    return this.select(name, userId, passes).map((row) => this.#replace(name, userId, row, change));
  }

  insert(name: string, userId: string | undefined, row: Row, mergeOn: readonly string[] | null): Row {
    this.#checkColumns(name, userId, row);
    const { identity, created } = this.#table(name);
    const rows = this.#of(name);
    const isSame = (columns: readonly string[]) => (other: Row) =>
      columns.every((column) => same(other[column], row[column]));
    // Searches the rows of all accounts. If a merge finds another user's row, `#checked` refuses
    // it because of the former owner.
    const known = rows.find(isSame(mergeOn ?? identity));
    if (known && mergeOn) return this.#replace(name, userId, known, row);
    if (known) {
      throw new Refusal(409, "23505", `duplicate key value violates unique constraint "${name}_identity"`);
    }
    const now = this.#now();
    // The sent values come last and so win over the defaults. Columns in `given` can't be
    // overridden, because `#checkColumns` has already refused them.
    const stored = this.#checked(name, userId, { ...created(now), ...row }, null, now);
    rows.push(stored);
    this.#makeRoom(name, userId);
    return stored;
  }

  /**
   * Must run after the new row is added, because it counts that row too. With 201 profiles and a
   * limit of 200, the surplus is 1 and the deleted profile with the oldest `updated_at` goes.
   * Living profiles are never removed, and a table without a limit has no surplus.
   */
  #makeRoom(name: string, userId: string | undefined): void {
    const own = this.select(name, userId, () => true);
    const surplus = Math.max(0, own.length - (this.#table(name).rows ?? own.length));
    const deleted = own.filter(({ deleted_at }) => deleted_at);
    deleted.sort((one, other) => (String(one.updated_at) < String(other.updated_at) ? -1 : 1));
    const leaving = new Set(deleted.slice(0, surplus));
    this.memory[name] = this.#of(name).filter((row) => !leaving.has(row));
  }

  #checkColumns(name: string, userId: string | undefined, columns: Row): void {
    const { given = [] } = this.#table(name);
    if (userId && !given.some((column) => column in columns)) return;
    throw new Refusal(403, "42501", `permission denied for table ${name}`);
  }

  #replace(name: string, userId: string | undefined, former: Row, change: Row): Row {
    const row = this.#checked(name, userId, { ...former, ...change }, former, this.#now());
    const rows = this.#of(name);
    // `former` must be the very object in the table, because it is found by identity. The new row
    // takes over its position.
    rows[rows.indexOf(former)] = row;
    return row;
  }

  #checked(name: string, userId: string | undefined, row: Row, former: Row | null, now: string): Row {
    // Both versions must belong to the user, so a change can neither take over another user's row
    // nor give one away.
    if (!userId || row.user_id !== userId || (former && former.user_id !== userId)) {
      throw new Refusal(403, "42501", `new row violates row-level security policy for table "${name}"`);
    }
    if (!this.userExists(userId)) {
      const reason = `insert or update on table "${name}" violates foreign key constraint "${name}_user_id_fkey"`;
      throw new Refusal(409, "23503", reason);
    }
    // The former version is left out, so a row doesn't count against its own limit.
    const others = this.#of(name).filter((other) => other.user_id === userId && other !== former);
    return this.#table(name).check?.(row, former, others, now) ?? row;
  }

  #now(): string {
    // Two changes in the same millisecond still get different times: with the clock at 1000 twice,
    // the second gets 1001.
    this.#latest = Math.max(this.now(), this.#latest + 1);
    return new Date(this.#latest).toISOString();
  }

  #table(name: string): Table {
    const table = TABLES[name];
    if (!table) throw new Refusal(404, "PGRST205", `Could not find the table 'public.${name}'`);
    return table;
  }

  /**
   * Returns the stored array itself, so callers can add to it. An unknown name throws before an
   * empty list is created for it.
   */
  #of(name: string): Row[] {
    this.#table(name);
    this.memory[name] ??= [];
    return this.memory[name];
  }
}
