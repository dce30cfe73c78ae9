import type { Studio } from "../../core/page";
import type { TriggerSettings } from "../../core/state/he-settings";
import type { LayoutKey } from "../../registry/key-records";
import { getSelectedKeys, keymapTargetKeys } from "../keys/roles";
import {
  defaultTriggerSettings,
  sameTriggerSettings,
  TRIGGER_FIELDS,
  TRIGGER_MODE_RAPID_DUAL,
  type TriggerField,
  triggerEditorSettings,
} from "./settings";

/** The editor's values for the selected keys. */
export interface StagedTrigger {
  readonly mode: number;
  readonly travel: number;
  readonly interval1: number;
  /** Fields in which the selected keys differ and that the user hasn't set for all of them. */
  readonly mixed: ReadonlySet<TriggerField>;
}

/** Settings that aren't written before the user clicks Apply. The sliders hold the values. */
export interface TriggerDraft {
  keys(): readonly LayoutKey[];
  staged(): StagedTrigger;
  /** Returns whether the user has set anything that the keyboard doesn't have yet. */
  isPending(): boolean;
  storedFor(index: number): TriggerSettings;
  /** Returns what Apply would write to a selected key, or what is stored for any other. */
  settingsFor(index: number): TriggerSettings;
  /** Stages the mode. The other fields are staged by their sliders. */
  stageMode(mode: number): void;
  /** Notes that the user has set these fields for all selected keys. */
  touch(...fields: readonly TriggerField[]): void;
  /** Discards the user's values. The next load shows what is stored. */
  clear(): void;
  /**
   * Shows the settings that are stored for the selection, except in fields that the user has set since selecting it. If
   * no key is selected, shows the default settings.
   */
  load(): void;
}

export function createTriggerDraft({ state, dom, page }: Studio, unitMm: () => number): TriggerDraft {
  const touched = new Set<TriggerField>();
  let mode: number = TRIGGER_MODE_RAPID_DUAL;
  let keys: readonly LayoutKey[] = [];
  let indexes: ReadonlySet<number> = new Set();
  let differing: readonly TriggerField[] = [];
  let signature = "";

  const stored = (index: number) => triggerEditorSettings(state.triggers.get(index), unitMm());
  const staged = (): StagedTrigger => ({
    mode,
    travel: Number(dom.triggerTravel.value),
    interval1: Number(dom.triggerReset.value),
    mixed: new Set(differing.filter((field) => !touched.has(field))),
  });

  const show: Record<TriggerField, (value: number) => void> = {
    mode: (value) => {
      mode = value;
    },
    travel: (value) => page.ranges.setRangeValue(dom.triggerTravel, value),
    // The other modes don't store a distance, so Dual RT starts with the default one.
    interval1: (value) =>
      page.ranges.setRangeValue(dom.triggerReset, value || defaultTriggerSettings(unitMm()).interval1),
  };

  function settingsFor(index: number): TriggerSettings {
    const own = stored(index);
    return indexes.has(index) ? settingsToWrite(own, staged(), unitMm()) : own;
  }

  return {
    keys: () => keys,
    staged,
    storedFor: stored,
    settingsFor,
    isPending: () =>
      touched.size > 0 && keys.some(({ index }) => !sameTriggerSettings(settingsFor(index), stored(index))),

    stageMode: show.mode,

    touch(...fields) {
      for (const field of fields) touched.add(field);
    },

    clear: () => touched.clear(),

    load() {
      const isOpen = state.activeTab === "trigger";
      keys = isOpen ? keymapTargetKeys(state, getSelectedKeys(state)) : [];
      indexes = new Set(keys.map(({ index }) => index));
      // Keep the user's values while another section is open.
      if (!isOpen) return;
      const selection = [state.layoutName, ...indexes].join();
      if (selection !== signature) touched.clear();
      signature = selection;

      const unset = defaultTriggerSettings(unitMm());
      const settings = keys.length > 0 ? keys.map(({ index }) => stored(index)) : [unset];
      const [first] = settings;
      differing = TRIGGER_FIELDS.filter((field) => settings.some((other) => other[field] !== first?.[field]));
      for (const field of TRIGGER_FIELDS) {
        if (first && !differing.includes(field) && !touched.has(field)) show[field](first[field]);
      }
    },
  };
}

/**
 * Returns the settings to write to a key. It keeps its own value in every field that is still mixed. Only Dual RT has a
 * distance.
 */
export function settingsToWrite(
  own: TriggerSettings,
  staged: StagedTrigger,
  unitMm: number,
): TriggerSettings {
  const { mode, travel, interval1 } = { ...staged, ...pick(own, staged.mixed) };
  const distance = interval1 || defaultTriggerSettings(unitMm).interval1;
  const written = mode === TRIGGER_MODE_RAPID_DUAL ? distance : 0;
  return { mode, travel, interval1: written, interval2: written };
}

function pick(settings: TriggerSettings, fields: ReadonlySet<TriggerField>): Partial<TriggerSettings> {
  return Object.fromEntries([...fields].map((field) => [field, settings[field]]));
}
