import type { SupabaseClient } from "@supabase/supabase-js";

export interface TableRow {
  client_profile_id: string;
  payload: { lighting?: { mode: number } };
  deleted_at: string | null;
  revision: number;
  updated_at: string;
  [column: string]: unknown;
}

export interface Answer {
  readonly data: unknown;
  readonly error: { readonly message: string; readonly code: string } | null;
}

/** Functions that interfere with requests. The next request of each kind uses its function once. */
export interface TableHooks {
  /** Runs before an update or insert reaches the table. If it throws, the request fails. */
  writeRequest?: () => Promise<unknown>;
  /** Runs when the table has changed, before the client gets the answer. */
  writeResponse?: (answer: Answer) => Promise<Answer>;
  /** Runs before the client gets selected settings. */
  payloadResponse?: (answer: Answer) => Promise<Answer>;
  /** A row that another client adds just before an insert. */
  competingInsert?: TableRow;
}

/** Simulates the profiles of one account on its server, with the server's rules. */
export interface ProfileTable {
  readonly client: SupabaseClient;
  readonly rows: TableRow[];
  readonly next: TableHooks;
  /** Number of requests so far. `metaSelects` don't include the settings. */
  readonly stats: { metaSelects: number; payloadSelects: number; updates: number; inserts: number };
}

interface Query {
  op: "select" | "update" | "insert";
  columns: string;
  filters: [column: string, value: unknown][];
  anyOf: [column: string, values: readonly unknown[]] | null;
  change: object;
}

const CONTENT = ["payload", "name", "schema_version", "deleted_at"];
const IDENTITY = ["user_id", "peripheral_type", "model_key", "client_profile_id"];
const IDENTITY_EXISTS = "23505";

const now = () => new Date().toISOString();
const sent = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

function passes(row: TableRow, { filters }: Query): boolean {
  return filters.every(([column, value]) => (row[column] ?? null) === value);
}

/** Changes a row as the server does. A deletion removes the settings. */
export function changeRow(row: TableRow, columns: Partial<TableRow>): void {
  const isNews = CONTENT.some(
    (column) => column in columns && JSON.stringify(columns[column]) !== JSON.stringify(row[column]),
  );
  Object.assign(row, columns);
  if (row.deleted_at) row.payload = {};
  if (isNews) Object.assign(row, { revision: row.revision + 1, updated_at: now() });
}

export function createProfileTable(name: string, userId: string): ProfileTable {
  const rows: TableRow[] = [];
  const next: TableHooks = {};
  const stats = { metaSelects: 0, payloadSelects: 0, updates: 0, inserts: 0 };

  function take<Name extends keyof TableHooks>(name: Name): TableHooks[Name] {
    const hook = next[name];
    delete next[name];
    return hook;
  }

  function select(query: Query, withSettings: boolean): Answer {
    stats[withSettings ? "payloadSelects" : "metaSelects"] += 1;
    const [column, values] = query.anyOf ?? ["", null];
    const found = rows.filter((row) => passes(row, query) && (!values || values.includes(row[column])));
    const data = withSettings ? found : found.map(({ payload: _, ...row }) => row);
    return { data, error: null };
  }

  function update(query: Query): Answer {
    stats.updates += 1;
    const found = rows.filter((row) => passes(row, query));
    for (const row of found) changeRow(row, query.change);
    return { data: found, error: null };
  }

  function insert(query: Query): Answer {
    stats.inserts += 1;
    const competing = take("competingInsert");
    if (competing) rows.push(competing);
    const row = { ...query.change, revision: 1, updated_at: now() } as TableRow;
    if (rows.some((other) => IDENTITY.every((column) => other[column] === row[column]))) {
      return { data: null, error: { code: IDENTITY_EXISTS, message: "Duplicate cloud profile identity" } };
    }
    rows.push(row);
    return { data: [row], error: null };
  }

  async function send(query: Query, signal: AbortSignal): Promise<Answer> {
    const isWrite = query.op !== "select";
    const withSettings = query.columns.includes("payload");
    await (isWrite && take("writeRequest")?.());
    signal.throwIfAborted();
    const run = { select: () => select(query, withSettings), update, insert }[query.op];
    const answer = sent(run(query));
    const hook = isWrite ? take("writeResponse") : withSettings ? take("payloadResponse") : undefined;
    return hook ? hook(answer) : answer;
  }

  /** Returns the query builder that the client library offers. Its last step sends the request. */
  function from(table: string) {
    const query: Query = { op: "select", columns: "", filters: [], anyOf: null, change: {} };
    const set = (part: Partial<Query>) => {
      Object.assign(query, part);
      return steps;
    };
    const filter = (columns: object) => set({ filters: [...query.filters, ...Object.entries(columns)] });
    const steps = {
      select: (columns = "") => set({ columns }),
      update: (change: object) => set({ op: "update", change: sent(change) }),
      insert: (change: object) => set({ op: "insert", change: sent(change) }),
      match: filter,
      is: (column: string, value: unknown) => filter({ [column]: value }),
      in: (column: string, values: readonly unknown[]) => set({ anyOf: [column, values] }),
      order: () => steps,
      limit: () => steps,
      retry: () => steps,
      abortSignal: async (signal: AbortSignal): Promise<Answer> =>
        table === name ? send(query, signal) : { data: [], error: null },
    };
    return steps;
  }

  const auth = { getSession: async () => ({ data: { session: { user: { id: userId } } }, error: null }) };
  return { client: { auth, from } as unknown as SupabaseClient, rows, next, stats };
}
