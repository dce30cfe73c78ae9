/*
 * Writes the settings that a profile stores key by key: triggers, deadbands and switch types. Each
 * writer normalizes its saved list and describes it as a PerKey, and writeEntries runs the cycle
 * of reading, comparing and writing within one device turn. First only the differing keys are
 * sent, later the complete list. The readings that come back then update the page, so it shows
 * what the keyboard holds.
 */
import { type HeSdkManager, type SdkTrigger, unwrapped } from "../../../devices/he-keyboard/sdk-types";
import { safeMapEntries } from "../../../he-workspace/keys/colors";
import { layoutKeyByIndex } from "../../../he-workspace/keys/layout";
import { layoutTargetKeys } from "../../../he-workspace/keys/roles";
import { toSdkKey } from "../../../he-workspace/keys/sdk-keys";
import { normalizeDeadbandList } from "../../../he-workspace/performance/stored-deadbands";
import { switchesFrom } from "../../../he-workspace/performance/switch-type";
import { normalizeTriggerSettings, triggersFrom } from "../../../he-workspace/trigger/settings";
import type { ProfileContext } from "../context";
import type { SavedHeProfile } from "../he-profile";
import { profileFieldIsAuthoritative } from "./saved-fields";
import { ATTEMPTS, SLOW_ATTEMPTS, writeVerified } from "./write-verified";

/** Settings that each key has. Keys that aren't in a profile keep theirs. */
interface PerKey<Entry extends { readonly index: number }> {
  readonly name: string;
  /**
   * Only these fields decide whether a key has to be written. They are compared as numbers.
   */
  readonly fields: readonly (keyof Entry)[];
  /**
   * May be empty. Then nothing counts as different and the settings are only read.
   */
  readonly wanted: readonly Entry[];
  /**
   * Has to cover the other keys too, because its result replaces what the page shows.
   */
  read(manager: HeSdkManager): Promise<readonly Entry[]>;
  write(manager: HeSdkManager, entries: Entry[]): Promise<unknown>;
  /** Called before all keys are written at once, because some keyboards accept only that. */
  insists?(refused: number): void;
  refusal(index: number): string;
  readonly settleWithin?: readonly number[];
}

/** Writes the settings and returns those of all keys. */
function writeEntries<Entry extends { readonly index: number }>(
  context: ProfileContext,
  { fields, wanted, write, insists, refusal, settleWithin = ATTEMPTS, ...setting }: PerKey<Entry>,
): Promise<readonly Entry[]> {
  // A key that the keyboard doesn't report counts as missing, because its fields become NaN, which
  // equals nothing. A saved 1.5 against a held "1.5" is no difference.
  function missing(held: readonly Entry[]): Entry[] {
    const byIndex = new Map(held.map((entry) => [entry.index, entry]));
    return wanted.filter((entry) =>
      fields.some((field) => Number(entry[field]) !== Number(byIndex.get(entry.index)?.[field])),
    );
  }
  return context.page.keymap.inDeviceTurn((manager) =>
    writeVerified(context, manager, {
      ...setting,
      // Only the first key that differs is named, even if several do.
      difference(held) {
        const [first] = missing(held);
        return first ? refusal(first.index) : "";
      },
      settleWithin: [...settleWithin, ...settleWithin],
      // The delays are used twice. With a list of three, attempts below 3 send just the refused
      // keys, and from attempt 3 on the complete list goes out. insists is called only at the
      // switch between the two.
      write(_manager, held, attempt) {
        const refused = missing(held);
        if (attempt === settleWithin.length) insists?.(refused.length);
        return write(manager, attempt < settleWithin.length ? refused : [...wanted]);
      },
    }),
  );
}

export async function writeTriggers(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  const keys = layoutTargetKeys(state);
  // Entries for keys that this layout doesn't have are dropped. They could not pass the read-back,
  // as only layout keys are read.
  const indexes = new Set(keys.map(({ index }) => index));
  const wanted = safeMapEntries(data.triggers).flatMap(([key, saved]): SdkTrigger[] => {
    const index = Number(key);
    const settings = indexes.has(index)
      ? normalizeTriggerSettings(saved, page.trigger.triggerUnitMm())
      : null;
    return settings ? [{ index, ...settings }] : [];
  });

  const held = await writeEntries(context, {
    name: "trigger tuning",
    settleWithin: SLOW_ATTEMPTS,
    fields: ["mode", "travel", "interval1"],
    wanted,
    async read(manager) {
      const sdkKeys = keys.map((key) => toSdkKey(page.core.sdkExports(), key));
      const found = triggersFrom(await manager.readTriggerData(sdkKeys), page.trigger.triggerUnitMm());
      // An incomplete answer is an error, not a result. Otherwise the keys left out would look
      // refused and be written for no reason.
      if (found.size >= keys.length) return [...found].map(([index, trigger]) => ({ index, ...trigger }));
      throw new Error(`Trigger read-back returned ${found.size} of ${keys.length} keys.`);
    },
    write: (manager, entries) => manager.setTrigger(entries),
    insists(refused) {
      const keys = refused === 1 ? "1 key" : `${refused} keys`;
      page.core.log(
        "Trigger tuning retry",
        `${keys} did not accept a partial write; rewriting the full saved set.`,
      );
    },
    refusal: (index) =>
      `${layoutKeyByIndex(state, index)?.name || "Key"} (key ${index}) did not pass final trigger read-back.`,
  });
  // Held covers the whole layout, including keys that the profile doesn't mention and that kept
  // their settings.
  page.trigger.ingestTriggerData(held);
  // Tells whether the profile has triggers at all. An empty set still gives true.
  return data.triggers !== undefined;
}

export async function writeDeadband(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  if (state.deviceInfo?.isDeadBand === false) return false;
  const isSaved = profileFieldIsAuthoritative(data, "deadband");
  const keys = layoutTargetKeys(state);
  // Without authoritative deadbands the list is empty and resets is false, so the keyboard is only
  // read.
  const saved = isSaved ? normalizeDeadbandList(state, data.deadband) : [];
  // A saved list with no usable entries stands for no deadbands, which is different from a profile
  // that lacks the setting.
  const resets = isSaved && saved.length === 0;
  // A reset is checked like any other write: both ends of each key have to read back as 0.
  const none = keys.map(({ index }) => ({ index, deadbandTop: 0, deadbandBottom: 0 }));
  const sdkKeys = keys.map((key) => toSdkKey(page.core.sdkExports(), key));

  const held = await writeEntries(context, {
    name: "deadband",
    fields: ["deadbandTop", "deadbandBottom"],
    wanted: resets ? none : saved,
    read: async (manager) => normalizeDeadbandList(state, unwrapped(await manager.readDeadBand(sdkKeys))),
    // A reset covers the whole layout, so the entries that were refused play no part in it.
    write: (manager, entries) =>
      resets ? manager.resetDeadBand(sdkKeys) : manager.setDeadBand(entries, sdkKeys),
    refusal: (index) =>
      resets
        ? `Deadband reset did not pass read-back for key ${index}.`
        : `Deadband read-back failed for key ${index}.`,
  });
  page.performance.ingestDeadband([...held]);
  return isSaved;
}

/** Writes the switch type of each key. */
export async function writeSwitchTypes(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  if (state.deviceInfo?.isMoreSwitch === false) return false;
  // Switch types for keys outside the current layout are left out before anything is compared.
  const wanted = switchesFrom(data.keyAxis).filter(({ index }) => layoutKeyByIndex(state, index));

  const held = await writeEntries(context, {
    name: "switch axis",
    fields: ["switch"],
    wanted,
    read: async (manager) => switchesFrom(await manager.initKeyAxis()),
    write: (manager, entries) => manager.setKeyAxis(entries),
    refusal: (index) => `Switch axis read-back failed for key ${index}.`,
  });
  state.keyAxis = [...held];
  page.performance.renderAxisControls();
  // Here an empty list gives false, unlike in writeTriggers, because it leaves nothing to apply.
  return wanted.length > 0;
}
