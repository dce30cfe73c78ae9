import type { Studio } from "../../studio/core/page";
import type { TriggerSettings } from "../../studio/core/state/he-settings";
import { layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import type { TriggerDraft } from "./draft";
import { defaultTriggerSettings } from "./settings";

export interface TriggerWrites {
  /** Writes the staged settings to the selected keys. */
  applyTrigger(): Promise<void>;
  /** Writes the default settings to the selected keys. */
  resetSelectedTrigger(): Promise<void>;
  /** Has the keyboard reset every key. */
  resetAllTriggers(): Promise<void>;
}

export function createTriggerWrites({ state, page }: Studio, draft: TriggerDraft): TriggerWrites {
  /** The page shows the settings at once, and keeps them staged when the keyboard doesn't take them. */
  async function write(label: string, settingsFor: (index: number) => TriggerSettings): Promise<void> {
    const list = draft.keys().map(({ index }) => ({ index, ...settingsFor(index) }));
    if (list.length === 0) {
      page.log(`${label} skipped`, "No keys selected.");
      return;
    }
    for (const { index, ...settings } of list) state.triggers.set(index, settings);
    draft.clear();
    page.renderKeyboard();
    const written = await page.writeHardware(label, (manager) => manager.setTrigger(list));
    if (written) page.profiles?.saveActiveProfile();
  }

  return {
    applyTrigger() {
      const all = layoutTargetKeys(state).length;
      return write(draft.keys().length === all ? "All-key trigger" : "Trigger", draft.settingsFor);
    },

    resetSelectedTrigger: () => write("Trigger reset", () => defaultTriggerSettings(page.triggerUnitMm())),

    async resetAllTriggers() {
      const keys = layoutTargetKeys(state).map((key) => toSdkKey(page.sdkExports(), key));
      const reset = await page.writeHardware("All trigger reset", (manager) => manager.resetTrigger(keys));
      if (!reset) return;
      state.triggers.clear();
      draft.clear();
      page.renderKeyboard();
      page.profiles?.saveActiveProfile();
    },
  };
}
