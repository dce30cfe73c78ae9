/**
 * Turns a request in the style of the Supabase REST interface into one SQL statement with numbered
 * values. Filters and selected columns are worked out first, then the method decides between
 * select, update and insert. Names are quoted into the text, while values travel separately, and
 * their order in the array must match the numbers in the SQL.
 */
export interface Statement {
  sql: string;
  values: unknown[];
}

const NOT_COLUMNS = new Set(["select", "order", "limit", "on_conflict", "columns"]);
const quoted = (name: string) => `"${name.trim().replaceAll('"', '""')}"`;
const listed = (names: string) => names.split(",").map(quoted).join(", ");

/** Returns the SQL statement that the service runs for a request for a table's rows. */
export function restQuery(request: Request, name: string, body: string): Statement {
  const query = new URL(request.url).searchParams;
  const table = `public.${quoted(name)}`;
  // The body has to come first, because the statements that write rows refer to it as $1.
  const values: unknown[] = body ? [body] : [];
  // push returns the new length, which is also the number of the value just added: $2 after a
  // body, $1 without one.
  const value = (of: unknown) => `$${values.push(of)}`;

  const conditions = [...query].flatMap(([column, text]) => {
    if (NOT_COLUMNS.has(column)) return [];
    const left = `${table}.${quoted(column)}`;
    // Splits at the first dot only, so "eq.2.0" gives "eq" and "2.0".
    const [operator, right = ""] = text.split(/\.(.*)/s);
    if (operator === "is" && right === "null") return [`${left} is null`];
    if (operator === "eq") return [`${left} = ${value(right)}`];
    if (operator !== "in") throw new Error(`Not understood: ${text}`);
    // Without its parentheses, "a,b",c gives two members, a,b and c.
    const members = right.slice(1, -1).matchAll(/"([^"]*)"|([^,]+)/g);
    return [`${left} = any (${value([...members].map(([, inQuotes, plain]) => inQuotes ?? plain))})`];
  });
  const where = conditions.length > 0 ? `where ${conditions.join(" and ")}` : "";
  const columns = query.get("select");
  const wanted =
    !columns || columns === "*"
      ? `${table}.*`
      : columns
          .split(",")
          .map((column) => `${table}.${quoted(column)}`)
          .join(", ");

  if (request.method === "GET") {
    const [column = "", direction] = (query.get("order") ?? "").split(".");
    const order = column ? `order by ${quoted(column)} ${direction === "desc" ? "desc" : "asc"}` : "";
    return {
      sql: `select ${wanted} from ${table} ${where} ${order} limit ${value(query.get("limit") ?? 1000)}`,
      values,
    };
  }

  // The first row decides the columns for all rows of a request.
  const given = Object.keys([JSON.parse(body)].flat()[0]);
  const returning = request.headers.get("Prefer")?.includes("representation") ? wanted : "1";
  const rows = `json_populate_recordset(null::${table}, case json_typeof($1) when 'array' then $1 else json_build_array($1) end)`;
  const set = (from: string) =>
    given.map((column) => `${quoted(column)} = ${from}.${quoted(column)}`).join(", ");
  if (request.method === "PATCH") {
    return {
      sql: `update ${table} set ${set("body")} from ${rows} as body ${where} returning ${returning}`,
      values,
    };
  }
  const target = query.get("on_conflict");
  const merge = target ? `on conflict (${listed(target)}) do update set ${set("excluded")}` : "";
  const into = given.map(quoted).join(", ");
  return {
    sql: `insert into ${table} (${into}) select ${into} from ${rows} ${merge} returning ${returning}`,
    values,
  };
}
