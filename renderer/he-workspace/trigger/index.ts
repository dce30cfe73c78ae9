import type { Studio } from "../../core/page";
import type { TriggerSettings } from "../../core/state/he-settings";
import type { LayoutKey } from "../../registry/key-records";
import type { TriggerPoints } from "../canvas/key-view";
import { layoutTargetKeys } from "../keys/roles";
import { showDepthBar } from "../side-panel/depth-bars";
import { bindTrigger } from "./controls";
import { triggerDisplayKeys } from "./display-keys";
import { createTriggerDraft } from "./draft";
import { createTriggerPalette } from "./palette";
import { createTriggerPanel } from "./panel";
import type { TriggerThresholds } from "./set-points";
import { setPoints } from "./set-points";
import {
  customizedTriggerSettings,
  isSupportedTriggerMode,
  TRIGGER_FIELDS,
  TRIGGER_MODE_RAPID_DUAL,
  type TriggerField,
} from "./settings";
import { createTravelScale, type TravelScale } from "./travel-scale";
import { createTriggerWrites, type TriggerWrites } from "./writes";

/** Actuation and Rapid Trigger of each key: the panel, and the tuner next to a single key. */
export interface TriggerTuning extends TravelScale, Pick<TriggerWrites, "ingestTriggerData"> {
  /** Returns the millimeters that the cap shows, or null for keys without Rapid Trigger settings of their own. */
  triggerPointValues(index: number): TriggerPoints | null;
  /** Returns the settings that the keyboard has for a key. */
  storedTriggerSettings(index: number): TriggerSettings;
  /** Returns what Apply would write to a selected key, or what is stored for any other. */
  stagedTriggerSettings(index: number): TriggerSettings;
  /** Returns the set points of a key: the staged ones if it is selected, otherwise the stored ones. */
  triggerThresholds(index: number): TriggerThresholds;
  /** Returns up to sixteen keys: the selected ones, or else those that move or that players watch. */
  triggerDisplayKeys(): readonly LayoutKey[];

  /** Discards values that weren't applied. Call this when other settings replace them. */
  clearTriggerDraft(): void;
  setTriggerModeDraft(mode: number): void;
  /**
   * Shows the sliders' values wherever they appear. `fields` are those that the user has just set for all selected
   * keys.
   */
  updateTriggerReadout(...fields: readonly TriggerField[]): void;
  /** Shows the settings of the selection. Call this after it has changed or was written. */
  renderTriggerTuning(): void;
  /** Shows the keys' depth. Call this after they have moved. */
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

  const writes = createTriggerWrites(studio, draft);

  function setTriggerModeDraft(mode: number): void {
    if (!isSupportedTriggerMode(mode)) return;
    draft.stageMode(mode);
    updateTriggerReadout("mode");
  }

  bindTrigger(studio, {
    ...writes,
    setTriggerModeDraft,
    updateTriggerReadout,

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
  });

  return {
    ...scale,
    ingestTriggerData: writes.ingestTriggerData,

    triggerPointValues(index) {
      const settings = customizedTriggerSettings(state.triggers.get(index), scale.triggerUnitMm());
      // Omit trailing zeros to save room on the cap.
      const text = (steps: number) => scale.triggerMmText(steps).replace(/(\.\d+?)0+$/, "$1");
      return (
        settings && {
          actuation: text(settings.travel),
          rapid: settings.interval1 ? text(settings.interval1) : "",
        }
      );
    },

    storedTriggerSettings: draft.storedFor,
    stagedTriggerSettings: draft.settingsFor,
    triggerThresholds: (index) => setPoints(scale.getTravelMax(), draft.settingsFor(index)),

    triggerDisplayKeys: () =>
      triggerDisplayKeys(layoutTargetKeys(state), draft.keys(), page.live.depthForKey),

    clearTriggerDraft: draft.clear,
    setTriggerModeDraft,
    updateTriggerReadout,
    showTriggerDepth() {
      for (const view of views) view.showDepth();
    },

    renderTriggerTuning() {
      draft.load();
      show();
    },
  };
}
