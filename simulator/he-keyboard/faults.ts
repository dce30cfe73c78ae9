import { Refusal, type Request } from "./frames";
import type { Program } from "./programs";
import type { Settings } from "./settings";

/** What goes wrong with these keyboards beside what can go wrong with any device. */
export const FAULTS = [
  /** Refuses: not possible now. */
  "busy",
  /** Leaves out the last page of an answer. */
  "missing-page",
  /** Sends each page twice, at first with nothing in it. */
  "stale-page",
  /** Acknowledges triggers, but keeps them only if they are those of the whole keyboard. */
  "partial-triggers",
  /** Keeps the former action of the first key that a key map page changes. */
  "skipped-key",
  /** Has its former settings again half a second after a write. */
  "forgotten-write",
  /** Tells no more depths half a second later, whatever is pressed. */
  "broken-stream",
  /** Stays away from the bus for two and a half minutes when it restarts. */
  "late-return",
  /** Restarts in the USB mode that it had. */
  "wrong-mode",
  /** Refuses to restart for an update, or to take a packet of one. */
  "refuse-update",
  /** A packet of an update arrives damaged. */
  "broken-packet",
] as const;

export type FaultName = (typeof FAULTS)[number];
export type Faults = ReadonlySet<FaultName>;

const TRIGGERS = 0x11;
const TRIGGER_ENTRY = 8;
/** The knob and Fn are never among those that are set. */
const KEYS_WITHOUT_TRIGGER = 2;
const HEADER = 5;
const TRAILER = 61;

/** Whether the keyboard does what it is asked. */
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

/** `former`: the settings before the request. */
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
