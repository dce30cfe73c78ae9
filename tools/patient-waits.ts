import { vi } from "vitest";

const { waitFor } = vi;

/** `vi.waitFor` gives up after a second. A machine with other things to do needs longer for what takes an instant. */
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === "number" ? options : { timeout: 20_000, ...options });
