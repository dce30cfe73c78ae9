import { Refusal, type Request } from "./frames";
import type { Program } from "./programs";
import type { Settings } from "./settings";

/** Faults that only these keyboards have. */
export const FAULTS = [
  /** Refuses the request as not possible now. */
  "busy",
  /** Leaves out the last page of an answer. */
  "missing-page",
  /** Sends each page twice, the first time without data. */
  "stale-page",
  /** Confirms triggers, but stores them only if they are for the whole keyboard. */
  "partial-triggers",
  /** Keeps the old action of the first key that a key map page changes. */
  "skipped-key",
  /** Restores its old settings half a second after a write. */
  "forgotten-write",
  /** Stops reporting depths after half a second. */
  "broken-stream",
  /** Takes two and a half minutes to reconnect when it restarts. */
  "late-return",
  /** Restarts in its old USB mode. */
  "wrong-mode",
  /** Refuses to restart for an update, or to accept one of its packets. */
  "refuse-update",
  /** Damages a packet of an update. */
  "broken-packet",
] as const;

export type FaultName = (typeof FAULTS)[number];
export type Faults = ReadonlySet<FaultName>;

const TRIGGERS = 0x11;
const TRIGGER_ENTRY = 8;
/** Number of keys that are never written: the knob and Fn. */
const KEYS_WITHOUT_TRIGGER = 2;
const HEADER = 5;
const TRAILER = 61;

/** Returns false if the keyboard ignores the request. */
export function heeds(
  faults: Faults,
  { command, sub }: Request,
  data: Uint8Array,
  { slots }: Program,
): boolean {
  if (faults.has("busy")) throw new Refusal("notNow");
  if (!faults.has("partial-triggers") || command !== TRIGGERS || sub !== 0) return true;
  return data.length / TRIGGER_ENTRY >= slots.size - KEYS_WITHOUT_TRIGGER;
}

/** Restores the first changed key. `former` has the settings before the request. */
export function skipKey(faults: Faults, former: Settings, { keys }: Settings): void {
  if (!faults.has("skipped-key")) return;
  const isFormer = (slot: number, layer: "base" | "fn") =>
    former.keys[slot]?.[layer].join() === keys[slot]?.[layer].join();
  const slot = keys.findIndex((_, each) => !isFormer(each, "base") || !isFormer(each, "fn"));
  const key = keys[slot];
  const before = former.keys[slot];
  if (key && before) Object.assign(key, { base: before.base, fn: before.fn });
}

export function spoilPages(faults: Faults, pages: readonly Uint8Array[]): readonly Uint8Array[] {
  if (faults.has("missing-page")) return pages.slice(0, -1);
  if (!faults.has("stale-page")) return pages;
  return pages.flatMap((page) => [page.slice().fill(0, HEADER, TRAILER), page]);
}
