import { heBoard } from "../../devices/he-keyboard/boards";
import { isRecord } from "../../devices/he-keyboard/numbers";
import type { TriggerConfig } from "../../devices/he-keyboard/sdk-types";
import {
  formatTriggerMm,
  LEGACY_TRIGGER_UNIT_MM,
  triggerMmFromRaw,
  triggerRawFromMm,
  triggerUnitMmFromConfig,
  validTriggerUnitMm,
} from "../../devices/he-keyboard/trigger-units";
import type { Studio } from "../../studio/core/page";
import { readStored, writeStored } from "../../studio/core/stored";

const TRIGGER_UNIT_STORAGE_KEY = "ov-he-trigger-units-v1";

const MIN_ACTUATION_MM = 0.1;
/** Full travel of a keyboard that doesn't tell it, and the least that is believed. */
const MAX_TRAVEL_MM = 4;
const LEAST_TRAVEL_MM = 1;
const MAX_RAPID_TRIGGER_MM = 2;
const MAX_DEADBAND_MM = 1;

/** Settings are stored in whole steps whose length differs by keyboard. The page thinks in millimetres. */
export interface TravelScale {
  /** Length of one step */
  triggerUnitMm(): number;
  triggerRaw(millimetres: number): number;
  /** Steps as millimetres, without the unit. */
  triggerMmText(steps: number): string;
  /** Full travel in steps */
  getTravelMax(): number;
  /** Takes over the travel step of the keyboard that was read; null when it couldn't be. */
  ingestTriggerConfig(config: TriggerConfig | null): void;
  /** The connected keyboard's own step, else the one that a keyboard of this model is expected to have. */
  applyTriggerScaleForLayout(modelKey: string): void;
}

interface Scale {
  readonly unitMm: number;
  /** Full travel in steps; 0 when unknown. */
  readonly maxTravel: number;
}

export function createTravelScale({ state, dom, page }: Studio): TravelScale {
  let unitMm = LEGACY_TRIGGER_UNIT_MM;
  let travelMax = triggerRawFromMm(MAX_TRAVEL_MM, unitMm);
  /** Counts for this keyboard alone: with another one's step, values would be written ten times too large. */
  let told: (Scale & { readonly device: HIDDevice }) | null = null;

  const triggerRaw = (millimetres: number) => triggerRawFromMm(millimetres, unitMm);

  function apply(scale: Scale): void {
    const sliders = [dom.triggerTravel, dom.triggerReset, dom.deadbandTop, dom.deadbandBottom];
    // Before any limit changes: a slider cuts its value to fit at once.
    const millimetres = sliders.map((slider) => triggerMmFromRaw(Number(slider.value), unitMm));
    unitMm = scale.unitMm;

    travelMax = scale.maxTravel
      ? Math.max(scale.maxTravel, triggerRaw(LEAST_TRAVEL_MM))
      : triggerRaw(MAX_TRAVEL_MM);
    const limits = [
      [Math.max(1, triggerRaw(MIN_ACTUATION_MM)), travelMax],
      [1, triggerRaw(MAX_RAPID_TRIGGER_MM)],
      [0, triggerRaw(MAX_DEADBAND_MM)],
      [0, triggerRaw(MAX_DEADBAND_MM)],
    ];
    for (const [place, slider] of sliders.entries()) {
      const [min = 0, max = 0] = limits[place] ?? [];
      slider.min = String(min);
      slider.max = String(max);
      page.ranges.setRangeValue(slider, triggerRaw(millimetres[place] ?? 0));
    }
    showRuler(travelMax * unitMm);
  }

  /** Everything that shows depth has a tick for each tenth of a millimetre. */
  function showRuler(travelMm: number): void {
    dom.workspace.style.setProperty("--travel-ticks", String(Math.round(travelMm * 10)));
    for (const [place, mark] of [...dom.triggerScale.children].entries()) {
      mark.textContent = (travelMm * (1 - place / 2)).toFixed(1);
    }
  }

  return {
    triggerUnitMm: () => unitMm,
    triggerRaw,
    triggerMmText: (steps) => formatTriggerMm(steps, unitMm),
    getTravelMax: () => travelMax,

    ingestTriggerConfig(config) {
      const device = state.manager?.hidDevice;
      if (!device || (!config && told?.device === device)) return;
      const own = triggerUnitMmFromConfig(config);
      if (own) rememberTriggerUnit(state.layoutName, own);
      const maxTravel = Math.round(Number(config?.maxTriggerTravel)) || 0;
      told = { device, unitMm: own ?? expectedTriggerUnitMm(state.layoutName), maxTravel };
      apply(told);
    },

    applyTriggerScaleForLayout(modelKey) {
      const device = page.core.hasDevice() ? state.manager?.hidDevice : null;
      const own = told?.device === device ? told : null;
      apply(own ?? { unitMm: expectedTriggerUnitMm(modelKey), maxTravel: 0 });
    },
  };
}

function rememberedTriggerUnits(): Record<string, unknown> {
  const stored = readStored(TRIGGER_UNIT_STORAGE_KEY);
  return isRecord(stored) && !Array.isArray(stored) ? stored : {};
}

function expectedTriggerUnitMm(modelKey: string): number {
  const remembered = validTriggerUnitMm(rememberedTriggerUnits()[modelKey]);
  return remembered ?? heBoard(modelKey)?.travelStepMm ?? LEGACY_TRIGGER_UNIT_MM;
}

function rememberTriggerUnit(modelKey: string, unitMm: number): void {
  const units = rememberedTriggerUnits();
  if (units[modelKey] !== unitMm) writeStored(TRIGGER_UNIT_STORAGE_KEY, { ...units, [modelKey]: unitMm });
}
