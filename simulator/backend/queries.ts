/*
 * Turns the address of a table request into calls to `Tables`. Parameters that aren't reserved
 * become conditions, and a row is selected or updated only if it passes all of them. The method
 * picks select, update or insert, and `shape` then cuts the resulting rows to the form that the
 * query and headers ask for. Filters are parsed first, so one with an unknown operator is refused
 * before a row changes.
 */
import { json, Refusal } from "./failure";
import type { Row, Tables } from "./tables";

const NOT_COLUMNS = new Set(["select", "order", "limit", "offset", "on_conflict", "columns"]);

/** Returns the members of a list like `(a,"b,c")`. */
function listed(text: string): string[] {
  // The quoted form is tried first, so a comma inside quotes doesn't split: `("x,y",7)` gives
  // `x,y` and `7`. A backslash inside quotes protects the next character, even a quote.
  const members = text.slice(1, -1).matchAll(/"((?:[^"\\]|\\.)*)"|([^,]+)/g);
  return [...members].map(([, quoted, plain]) => quoted?.replaceAll(/\\(.)/g, "$1") ?? plain ?? "");
}

/** Returns a function that checks a condition like `eq.7`. */
function condition(column: string, text: string): (row: Row) => boolean {
  // The captured group keeps later dots in the value: `eq.1.5` gives `eq` and `1.5`.
  const [operator = "", value = ""] = text.split(/\.(.*)/s);
  const shown = (row: Row) => String(row[column] ?? "");
  switch (operator) {
    case "eq":
      // The null check is needed because `shown` turns null into empty text, which would otherwise
      // equal an empty value.
      return (row) => row[column] != null && shown(row) === value;
    case "is":
      if (value === "null") return (row) => row[column] == null;
      break;
    case "in": {
      const values = listed(value);
      return (row) => row[column] != null && values.includes(shown(row));
    }
  }
  throw new Refusal(400, "PGRST100", `"failed to parse filter (${text})"`);
}

/** Answers a request to the tables, whose address contains the query. */
export async function answerQuery(
  tables: Tables,
  request: Request,
  table: string,
  query: URLSearchParams,
  userId: string | undefined,
): Promise<Response> {
  const conditions = [...query].flatMap(([column, text]) =>
    NOT_COLUMNS.has(column) ? [] : [condition(column, text)],
  );
  const passes = (row: Row) => conditions.every((holds) => holds(row));
  const prefer = request.headers.get("Prefer") ?? "";
  const wantsRows = prefer.includes("return=representation");

  const shape = (rows: Row[], status = 200) => {
    if (request.method !== "GET" && !wantsRows) return json(null, status === 201 ? 201 : 204);
    const columns = (query.get("select") ?? "*").split(",").map((column) => column.trim());
    const shown = rows.map((row) =>
      columns[0] === "*" || !columns[0]
        ? row
        : Object.fromEntries(columns.map((column) => [column, row[column] ?? null])),
    );
    if (!request.headers.get("Accept")?.includes("pgrst.object")) return json(shown, status);
    if (shown.length === 1) return json(shown[0], status);
    throw new Refusal(406, "PGRST116", "JSON object requested, multiple (or no) rows returned");
  };

  switch (request.method) {
    case "GET": {
      const rows = tables.select(table, userId, passes);
      const [column = "", direction] = (query.get("order") ?? "").split(".");
      if (column) {
        const sign = direction === "desc" ? -1 : 1;
        // Sorting in place is fine here because `select` returns a new array. Values are compared
        // as text, which puts ISO times in order.
        rows.sort((one, other) => sign * (String(one[column]) < String(other[column]) ? -1 : 1));
      }
      return shape(rows.slice(0, Number(query.get("limit") ?? 1000)));
    }
    case "PATCH":
      return shape(tables.update(table, userId, passes, await request.json()));
    case "POST": {
      const body: Row | Row[] = await request.json();
      const merges = prefer.includes("resolution=merge-duplicates");
      // Null means that a duplicate is refused. A list of columns means that the row with the same
      // values in them is updated.
      const mergeOn = merges ? (query.get("on_conflict") ?? "").split(",") : null;
      return shape(
        [body].flat().map((row) => tables.insert(table, userId, row, mergeOn)),
        201,
      );
    }
    default:
      throw new Refusal(405, "PGRST117", `Unsupported HTTP method: ${request.method}`);
  }
}
