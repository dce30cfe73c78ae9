/*
 * Answers the requests of Supabase clients from a database inside the test process. `open` builds
 * the database, `deploy` loads a function, and `openComputer` hands out clients whose requests all
 * end in `fetch`. That method sends them on by the first part of the path: to a deployed function,
 * the sign-in answers, the pictures or a table. Table and picture requests pass through `#run`,
 * which takes on the sender's role first, so the rules in the database decide what is allowed;
 * `rows` skips this step.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { PGlite } from "@electric-sql/pglite";
import { createClient } from "@supabase/supabase-js";
import { vi } from "vitest";
import { restQuery, type Statement } from "./rest-query";

const URL_OF_SERVICE = "https://service.example";
const SECRET_KEY = "sb_secret_test";
const MIGRATIONS = join(import.meta.dirname, "../supabase/migrations");
/**
 * PostgreSQL's codes for a missing referenced row, a duplicate and missing rights. Other errors
 * are answered with 400.
 */
const STATUS: Readonly<Record<string, number>> = { 23503: 409, 23505: 409, 42501: 403 };

type Answer = (request: Request) => Promise<Response>;

/**
 * A small version of the hosted service with a real database. Requests run with the rights of the user who signed them.
 * Here the access token is simply the user's id.
 */
export class Service {
  readonly #database: PGlite;
  /**
   * Filled when a module calls Deno.serve while `deploy` imports it.
   */
  readonly #functions = new Map<string, Answer>();

  private constructor(database: PGlite) {
    this.#database = database;
  }

  static async open(): Promise<Service> {
    const database = await PGlite.create();
    await database.exec(readFileSync(join(import.meta.dirname, "service.sql"), "utf8"));
    // Migrations build on service.sql and on each other, so they run after it and in the order of
    // their names.
    for (const name of readdirSync(MIGRATIONS).sort()) {
      await database.exec(readFileSync(join(MIGRATIONS, name), "utf8"));
    }
    return new Service(database);
  }

  close(): Promise<void> {
    return this.#database.close();
  }

  /** Runs a function's module like the service. Its requests are answered here too. */
  async deploy(name: string): Promise<void> {
    const environment: Record<string, string> = {
      SUPABASE_URL: URL_OF_SERVICE,
      SUPABASE_SECRET_KEYS: JSON.stringify({ default: SECRET_KEY }),
    };
    // The function creates its own client, which uses the global fetch. This leads its requests
    // back to this object.
    vi.stubGlobal("fetch", this.fetch);
    // Must be in place before the import, because the module calls Deno.serve as it loads.
    vi.stubGlobal("Deno", {
      env: { get: (variable: string) => environment[variable] },
      serve: (answer: Answer) => this.#functions.set(name, answer),
    });
    // A module runs only once per process, so importing the same function again wouldn't register
    // it with another Service.
    await import(`../supabase/functions/${name}/index.ts`);
  }

  /** Runs a query that no rule restricts. */
  async rows<Row>(sql: string, values: unknown[] = []): Promise<Row[]> {
    return (await this.#database.query<Row>(sql, values)).rows;
  }

  /** Returns a client for another computer. With `email`, it is signed in. */
  async openComputer(email = "") {
    // Setting the email to itself changes nothing, but it makes `returning` give the id of a user
    // who already exists. With `do nothing` there would be no row.
    const known = "insert into auth.users (email) values ($1) on conflict (email) do update set email = $1";
    const [user] = email ? await this.rows<{ id: string }>(`${known} returning id`, [email]) : [];
    const client = createClient(URL_OF_SERVICE, "sb_publishable_test", {
      // Without a user there is no token of the form that `#run` takes for a user's id, so the
      // requests run as "anon".
      accessToken: async () => user?.id ?? null,
      global: { fetch: this.fetch },
    });
    return { client, userId: user?.id ?? "" };
  }

  /**
   * An arrow function, because it is passed around on its own and would otherwise lose `this`.
   */
  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init);
    // For /rest/v1/device_profiles this gives "rest" and "device_profiles"; the version is
    // skipped.
    const [, service = "", , ...rest] = decodeURIComponent(new URL(request.url).pathname).split("/");
    const path = rest.join("/");
    if (service === "functions") {
      return (await this.#functions.get(path)?.(request)) ?? new Response(null, { status: 404 });
    }
    try {
      if (service === "auth") return await this.#answerAuth(request, path);
      if (service === "storage") return await this.#answerStorage(request, path);
      const rows = await this.#run(request, restQuery(request, path, await request.text()));
      const wantsRows = request.method === "GET" || request.headers.get("Prefer")?.includes("representation");
      return wantsRows ? Response.json(rows) : new Response(null, { status: 204 });
    } catch (error) {
      const { code = "", message } = error as Error & { code?: string };
      return Response.json({ code, message }, { status: STATUS[code] ?? 400 });
    }
  };

  /** Runs a statement with the rights of the user who sent the request. */
  async #run(request: Request, { sql, values }: Statement): Promise<Record<string, unknown>[]> {
    const token = request.headers.get("Authorization")?.replace("Bearer ", "") ?? "";
    // A user's id has 36 characters, hexadecimal digits and hyphens. Neither of the two keys has
    // this form.
    const isUser = /^[0-9a-f-]{36}$/.test(token);
    const role = token === SECRET_KEY ? "service_role" : isUser ? "authenticated" : "anon";
    const claims = JSON.stringify(isUser ? { sub: token } : {});
    return this.#database.transaction(async (transaction) => {
      // The last argument, true, limits both settings to this transaction. Without it the next
      // request on the same connection would inherit the role.
      const identify = "select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)";
      await transaction.query(identify, [role, claims]);
      // Wrapping the statement gives one JSON text for reads and writes alike. json_agg gives null
      // for no rows, hence the empty list. A write must have a `returning` clause to be read this
      // way.
      const asked = `with answer as (${sql}) select coalesce(json_agg(answer), '[]')::text as rows from answer`;
      const { rows } = await transaction.query<{ rows: string }>(asked, values);
      return JSON.parse(rows[0]?.rows ?? "[]");
    });
  }

  async #answerAuth(request: Request, path: string): Promise<Response> {
    const token = request.headers.get("Authorization")?.replace("Bearer ", "") ?? "";
    if (path === "user") {
      const [user] = await this.rows("select id, email from auth.users where id::text = $1", [token]);
      return user ? Response.json(user) : Response.json({ msg: "invalid JWT" }, { status: 403 });
    }
    if (token !== SECRET_KEY) return Response.json({ msg: "not admin" }, { status: 403 });
    await this.rows("delete from auth.users where id = $1", [path.replace("admin/users/", "")]);
    return Response.json({});
  }

  async #answerStorage(request: Request, address: string): Promise<Response> {
    // "object/list/profile-avatars" gives the action "list" and no path, while an upload to
    // "object/profile-avatars/a/b" has no action and the path "a/b".
    const [, action = "", bucket, path] = /^object\/(?:(sign|list)\/)?([^/]+)\/?(.*)$/.exec(address) ?? [];
    const run = (sql: string, ...values: unknown[]) =>
      this.#run(request, { sql, values: [bucket, ...values] });
    // Listing and signing are also POST requests, but they name their files in the body. A path in
    // the address means an upload, whose content isn't kept.
    if (request.method === "POST" && path) {
      const sql = `insert into storage.objects (bucket_id, name, owner) values ($1, $2, auth.uid())
        on conflict (bucket_id, name) do update set owner = excluded.owner returning id`;
      return Response.json({ Id: (await run(sql, path))[0]?.id });
    }
    const { paths, prefixes, prefix, limit, offset } = await request.json();
    if (action === "list") {
      // Anything that contains files is a folder. Folders have no id.
      const sql = `select distinct split_part(rest, '/', 1) as name, case when rest like '%/%' then null else id end as id
        from (
          select id, substr(name, length($2) + 2) as rest from storage.objects
          where bucket_id = $1 and starts_with(name, $2 || '/')
        ) as inside order by name limit $3 offset $4`;
      // For folder "u", the file "u/account/avatar" is listed as "account" without an id, which
      // tells the caller to look inside. A page never exceeds 1000 entries, whatever was asked
      // for.
      return Response.json(await run(sql, prefix, Math.min(limit, 1000), offset));
    }
    const named = "storage.objects where bucket_id = $1 and name = any ($2)";
    if (request.method === "DELETE") {
      if (prefixes.length > 1000) return Response.json({ message: "Too many files" }, { status: 400 });
      return Response.json(await run(`delete from ${named} returning name`, prefixes));
    }
    // The query finds only files that the sender may see, so a hidden file and a missing one both
    // get null.
    const seen = new Set((await run(`select name from ${named}`, paths)).map(({ name }) => name));
    return Response.json(
      paths.map((path: string) => ({ path, signedURL: seen.has(path) ? `/object/sign/${path}` : null })),
    );
  }
}
