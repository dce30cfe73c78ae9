import { vi } from "vitest";

const { waitFor } = vi;

/** Makes `vi.waitFor` wait longer than a second. On a busy computer, even quick changes may need that. */
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === "number" ? options : { timeout: 20_000, ...options });
