import type { Studio } from "../../core/page";
import type { TriggerSettings } from "../../core/state/he-settings";
import type { HeSdkManager, SdkTrigger } from "../../devices/he-keyboard/sdk-types";
import { keyNames } from "../keys/layout";
import { layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import { type SettingResult, writeSetting } from "../setting-write";
import type { TriggerDraft } from "./draft";
import { defaultTriggerSettings, sameTriggerSettings, triggersFrom } from "./settings";

export interface TriggerWrites {
  /** Updates the settings of all keys from a read. */
  ingestTriggerData(data: unknown): void;
  /** Writes the staged settings to the selected keys. */
  applyTrigger(): Promise<void>;
  /** Writes the default settings to the selected keys. */
  resetSelectedTrigger(): Promise<void>;
  /** Lets the keyboard reset every key. */
  resetAllTriggers(): Promise<void>;
}

type TriggerMap = ReadonlyMap<number, TriggerSettings>;

export function createTriggerWrites(studio: Studio, draft: TriggerDraft): TriggerWrites {
  const { state, page } = studio;
  /** Settings that are being written. Earlier reads and resets must not replace them on the page. */
  const unwritten = new Map<number, TriggerSettings>();
  /** Settings that the keyboard is known to have. */
  let confirmed: TriggerMap = new Map();

  function startFrom(settings: TriggerMap): void {
    confirmed = settings;
    state.triggers.clear();
    for (const [index, trigger] of [...settings, ...unwritten]) state.triggers.set(index, trigger);
  }

  const sdkKeys = () => layoutTargetKeys(state).map((key) => toSdkKey(page.core.sdkExports(), key));
  const read = async (manager: HeSdkManager) =>
    triggersFrom(await manager.readTriggerData(sdkKeys()), page.trigger.triggerUnitMm());

  function refusal(indexes: readonly number[]): string {
    return indexes.length > 0 ? `Not changed: ${keyNames(state, indexes)}. Try again.` : "";
  }

  function showUnwritten(changes: TriggerMap): void {
    for (const [index, settings] of changes) {
      state.triggers.set(index, settings);
      unwritten.set(index, settings);
    }
    draft.clear();
    page.heWorkspace.renderKeyboard();
  }

  /** Shows the settings at once and writes them. If the keyboard refuses them, the page shows what it has. */
  async function write(label: string, settingsFor: (index: number) => TriggerSettings): Promise<void> {
    const changes = new Map(draft.keys().map(({ index }) => [index, settingsFor(index)] as const));
    if (changes.size === 0) {
      page.core.log(`${label} skipped`, "No keys selected.");
      return;
    }
    showUnwritten(changes);
    const result = await writeSetting(studio, label, {
      groups: ["triggers"],
      read,
      // Some keyboards only store triggers if all keys are included.
      write: (manager, held) => manager.setTrigger(listOf(new Map([...(held ?? []), ...changes]))),
      refusal: (held) =>
        refusal(
          [...changes.keys()].filter((index) => !sameTriggerSettings(held.get(index), changes.get(index))),
        ),
    });
    settle(changes, result);
  }

  function settle(changes: TriggerMap, { taken, refused, held }: SettingResult<TriggerMap>): void {
    confirmed = held ?? new Map([...confirmed, ...(taken ? changes : [])]);
    const isLatest = ([index, settings]: [number, TriggerSettings]) => unwritten.get(index) === settings;
    const latest = [...changes].filter(isLatest);
    for (const [index] of latest) unwritten.delete(index);
    if (refused) {
      for (const [index] of latest) {
        const settings = confirmed.get(index);
        if (settings) state.triggers.set(index, settings);
        else state.triggers.delete(index);
      }
      page.heWorkspace.renderKeyboard();
    }
    page.profiles?.saveActiveProfile();
  }

  return {
    ingestTriggerData(data) {
      if (data) startFrom(triggersFrom(data, page.trigger.triggerUnitMm()));
    },

    applyTrigger() {
      const all = layoutTargetKeys(state).length;
      return write(draft.keys().length === all ? "All-key trigger" : "Trigger", draft.settingsFor);
    },

    resetSelectedTrigger: () =>
      write("Trigger reset", () => defaultTriggerSettings(page.trigger.triggerUnitMm())),

    async resetAllTriggers() {
      const standard = defaultTriggerSettings(page.trigger.triggerUnitMm());
      const former = new Map(state.triggers);
      const isUntouched = (held: TriggerMap, index: number) =>
        sameTriggerSettings(held.get(index), former.get(index)) &&
        !sameTriggerSettings(held.get(index), standard);
      // List every key: a key that a profile leaves out keeps the previous profile's settings.
      const changes = new Map(layoutTargetKeys(state).map(({ index }) => [index, standard]));
      showUnwritten(changes);
      const result = await writeSetting(studio, "All trigger reset", {
        groups: ["triggers"],
        read,
        write: (manager) => manager.resetTrigger(sdkKeys()),
        refusal: (held) => refusal([...held.keys()].filter((index) => isUntouched(held, index))),
      });
      // The keyboard's own default settings may be different.
      for (const [index, settings] of (result.taken && result.held) || [])
        if (unwritten.get(index) === standard) state.triggers.set(index, settings);
      settle(changes, result);
      page.heWorkspace.renderKeyboard();
    },
  };
}

function listOf(settings: TriggerMap): SdkTrigger[] {
  return [...settings].map(([index, trigger]) => ({ index, ...trigger }));
}
