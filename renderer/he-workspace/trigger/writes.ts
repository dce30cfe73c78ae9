import type { SdkTrigger } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import type { TriggerSettings } from "../../studio/core/state/he-settings";
import { layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import { writeRepeatable } from "../repeatable-write";
import type { TriggerDraft } from "./draft";
import { defaultTriggerSettings, normalizeTriggerSettings } from "./settings";

export interface TriggerWrites {
  /** Takes over what was read of all keys. */
  ingestTriggerData(data: readonly SdkTrigger[] | null): void;
  /** Writes the staged settings to the selected keys. */
  applyTrigger(): Promise<void>;
  /** Writes the default settings to the selected keys. */
  resetSelectedTrigger(): Promise<void>;
  /** Has the keyboard reset every key. */
  resetAllTriggers(): Promise<void>;
}

export function createTriggerWrites(studio: Studio, draft: TriggerDraft): TriggerWrites {
  const { state, page } = studio;
  /** On their way to the keyboard: what is read or reset before must not take them off the page. */
  const unwritten = new Map<number, TriggerSettings>();

  function startFrom(settings: ReadonlyMap<number, TriggerSettings>): void {
    draft.clear();
    state.triggers.clear();
    for (const [index, trigger] of [...settings, ...unwritten]) state.triggers.set(index, trigger);
  }

  /** The page shows the settings at once, and goes on showing them when the keyboard doesn't take them. */
  async function write(label: string, settingsFor: (index: number) => TriggerSettings): Promise<void> {
    const changes = draft.keys().map(({ index }) => [index, settingsFor(index)] as const);
    if (changes.length === 0) {
      page.core.log(`${label} skipped`, "No keys selected.");
      return;
    }
    for (const [index, settings] of changes) {
      state.triggers.set(index, settings);
      unwritten.set(index, settings);
    }
    draft.clear();
    page.heWorkspace.renderKeyboard();
    const list = changes.map(([index, settings]) => ({ index, ...settings }));
    const written = await writeRepeatable(studio, label, (manager) => manager.setTrigger(list));
    for (const [index, settings] of changes) if (unwritten.get(index) === settings) unwritten.delete(index);
    if (written) page.profiles?.saveActiveProfile();
  }

  return {
    ingestTriggerData(data) {
      if (!Array.isArray(data)) return;
      const stored = new Map<number, TriggerSettings>();
      for (const { index, ...trigger } of data as readonly SdkTrigger[]) {
        const settings = normalizeTriggerSettings(trigger, page.trigger.triggerUnitMm());
        if (settings) stored.set(Number(index), settings);
      }
      startFrom(stored);
    },

    applyTrigger() {
      const all = layoutTargetKeys(state).length;
      return write(draft.keys().length === all ? "All-key trigger" : "Trigger", draft.settingsFor);
    },

    resetSelectedTrigger: () =>
      write("Trigger reset", () => defaultTriggerSettings(page.trigger.triggerUnitMm())),

    async resetAllTriggers() {
      const keys = layoutTargetKeys(state);
      const sdkKeys = keys.map((key) => toSdkKey(page.core.sdkExports(), key));
      const reset = await writeRepeatable(studio, "All trigger reset", (manager) =>
        manager.resetTrigger(sdkKeys),
      );
      if (!reset) return;
      // Each by name, since keys that a profile leaves out keep what the profile before gave them.
      const standard = defaultTriggerSettings(page.trigger.triggerUnitMm());
      startFrom(new Map(keys.map(({ index }) => [index, standard])));
      page.heWorkspace.renderKeyboard();
      page.profiles?.saveActiveProfile();
    },
  };
}
