import type { LayoutKey } from "../../registry/key-records";
import type { Studio } from "../../studio/core/page";
import type { TriggerThresholds } from "../../studio/core/panels";
import type { TriggerSettings } from "../../studio/core/state/he-settings";
import type { TriggerPoints } from "../canvas/key-view";
import { layoutTargetKeys } from "../keys/roles";
import { showDepthBar } from "../side-panel/depth-bars";
import { triggerDisplayKeys } from "./display-keys";
import { createTriggerDraft } from "./draft";
import { createTriggerPalette } from "./palette";
import { createTriggerPanel } from "./panel";
import { setPoints } from "./set-points";
import {
  customizedTriggerSettings,
  isSupportedTriggerMode,
  normalizeTriggerSettings,
  TRIGGER_FIELDS,
  TRIGGER_MODE_RAPID_DUAL,
  type TriggerField,
} from "./settings";
import { createTravelScale, type TravelScale } from "./travel-scale";
import { createTriggerWrites, type TriggerWrites } from "./writes";

/** Actuation and Rapid Trigger of each key: the panel, and the tuner beside a single key. */
export interface TriggerTuning extends TravelScale, TriggerWrites {
  /** Null for what are no settings at all. */
  normalizeTriggerSettings(trigger: unknown): TriggerSettings | null;
  /** What a key with Rapid Trigger settings of its own says on its cap, in millimetres; null for all others. */
  triggerPointValues(index: number): TriggerPoints | null;
  /** What Apply would write to a selected key; for all others what is stored. */
  stagedTriggerSettings(index: number): TriggerSettings;
  /** As staged while the key is selected, else as stored. */
  triggerThresholds(index: number): TriggerThresholds;
  /** The selected keys, else those that move or that players watch: sixteen at most. */
  triggerDisplayKeys(): readonly LayoutKey[];

  /** Forgets what was set and not applied, when settings from elsewhere take its place. */
  clearTriggerDraft(): void;
  setTriggerModeDraft(mode: number): void;
  /** Stages Dual RT with an actuation point and a distance. */
  applyTriggerPreset(travelMm: number, distanceMm: number): void;
  /** Stages the actuation point, in steps. */
  setActuation(steps: number): void;
  /** Shows the sliders' values wherever they appear. Named fields were set by the person for all selected keys. */
  updateTriggerReadout(...fields: readonly TriggerField[]): void;
  /** Shows the settings of the selection, which has changed or was written. */
  renderTriggerTuning(): void;
  /** After a movement of the keys. */
  showTriggerDepth(): void;
}

export function createTriggerTuning(studio: Studio): TriggerTuning {
  const { state, dom, page } = studio;
  const scale = createTravelScale(studio);
  const draft = createTriggerDraft(studio, scale.triggerUnitMm);
  const views = [createTriggerPanel(studio, draft), createTriggerPalette(studio, draft)];

  function show(): void {
    for (const view of views) view.show();
  }

  function updateTriggerReadout(...fields: readonly TriggerField[]): void {
    draft.touch(...fields);
    show();
    for (const index of state.axisButtonCache.keys()) showDepthBar(studio, index);
  }

  return {
    ...scale,
    ...createTriggerWrites(studio, draft),

    normalizeTriggerSettings: (trigger) => normalizeTriggerSettings(trigger, scale.triggerUnitMm()),

    triggerPointValues(index) {
      const settings = customizedTriggerSettings(state.triggers.get(index), scale.triggerUnitMm());
      // A cap has no room for zeros at the end.
      const text = (steps: number) => scale.triggerMmText(steps).replace(/(\.\d+?)0+$/, "$1");
      return (
        settings && {
          actuation: text(settings.travel),
          rapid: settings.interval1 ? text(settings.interval1) : "",
        }
      );
    },

    stagedTriggerSettings: draft.settingsFor,
    triggerThresholds: (index) => setPoints(scale.getTravelMax(), draft.settingsFor(index)),

    triggerDisplayKeys: () =>
      triggerDisplayKeys(layoutTargetKeys(state), draft.keys(), page.live.depthForKey),

    clearTriggerDraft: draft.clear,
    updateTriggerReadout,
    showTriggerDepth() {
      for (const view of views) view.showDepth();
    },

    renderTriggerTuning() {
      draft.load();
      show();
    },

    setTriggerModeDraft(mode) {
      if (!isSupportedTriggerMode(mode)) return;
      draft.stageMode(mode);
      updateTriggerReadout("mode");
    },

    applyTriggerPreset(travelMm, distanceMm) {
      draft.stageMode(TRIGGER_MODE_RAPID_DUAL);
      page.ranges.setRangeValue(dom.triggerTravel, scale.triggerRaw(travelMm));
      page.ranges.setRangeValue(dom.triggerReset, scale.triggerRaw(distanceMm));
      updateTriggerReadout(...TRIGGER_FIELDS);
    },

    setActuation(steps) {
      page.ranges.setRangeValue(dom.triggerTravel, steps);
      updateTriggerReadout("travel");
    },
  };
}
