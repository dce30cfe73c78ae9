import type { Studio } from "../../core/page";
import { readStored, writeStored } from "../../core/stored";
import { heBoard } from "../../devices/he-keyboard/boards";
import { isObject } from "../../devices/he-keyboard/numbers";
import type { TriggerConfig } from "../../devices/he-keyboard/sdk-types";
import {
  formatTriggerMm,
  LEGACY_TRIGGER_UNIT_MM,
  triggerMmFromRaw,
  triggerRawFromMm,
  triggerUnitMmFromConfig,
  validTriggerUnitMm,
} from "../../devices/he-keyboard/trigger-units";

const TRIGGER_UNIT_STORAGE_KEY = "ov-he-trigger-units-v1";

const MIN_ACTUATION_MM = 0.1;
/** Full travel of keyboards that don't report it, and the smallest travel that is accepted. */
const MAX_TRAVEL_MM = 4;
const LEAST_TRAVEL_MM = 1;
const MAX_RAPID_TRIGGER_MM = 2;
const MAX_DEADBAND_MM = 1;

/**
 * Converts between millimeters, which the page uses, and the whole steps that settings are stored in. Their length
 * differs by keyboard.
 */
export interface TravelScale {
  /** Returns the length of one step. */
  triggerUnitMm(): number;
  triggerRaw(millimeters: number): number;
  /** Returns steps as millimeters, without the unit. */
  triggerMmText(steps: number): string;
  /** Returns the full travel in steps. */
  getTravelMax(): number;
  /** Uses the travel step from a read. `config` is null if the read failed. */
  ingestTriggerConfig(config: TriggerConfig | null): void;
  /** Uses the connected keyboard's own step, or else the one that this model usually has. */
  applyTriggerScaleForLayout(modelKey: string): void;
}

interface Scale {
  readonly unitMm: number;
  /** Full travel in steps, or 0 if unknown. */
  readonly maxTravel: number;
}

export function createTravelScale({ state, dom, page }: Studio): TravelScale {
  let unitMm = LEGACY_TRIGGER_UNIT_MM;
  let travelMax = triggerRawFromMm(MAX_TRAVEL_MM, unitMm);
  /**
   * The step that this keyboard has reported. It must not be used for another one, whose values could then be ten times
   * too large.
   */
  let reportedScale: (Scale & { readonly device: HIDDevice }) | null = null;

  const triggerRaw = (millimeters: number) => triggerRawFromMm(millimeters, unitMm);

  function apply(scale: Scale): void {
    const sliders = [dom.triggerTravel, dom.triggerReset, dom.deadbandTop, dom.deadbandBottom];
    // Read the values before changing any limit, because sliders clip their values at once.
    const millimeters = sliders.map((slider) => triggerMmFromRaw(Number(slider.value), unitMm));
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
      page.ranges.setRangeValue(slider, triggerRaw(millimeters[place] ?? 0));
    }
    showRuler(travelMax * unitMm);
  }

  /** Adapts the rulers to the full travel. They have a tick for each tenth of a millimeter. */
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
      if (!device || (!config && reportedScale?.device === device)) return;
      const own = triggerUnitMmFromConfig(config);
      if (own) rememberTriggerUnit(state.layoutName, own);
      const maxTravel = Math.round(Number(config?.maxTriggerTravel)) || 0;
      reportedScale = { device, unitMm: own ?? expectedTriggerUnitMm(state.layoutName), maxTravel };
      apply(reportedScale);
    },

    applyTriggerScaleForLayout(modelKey) {
      const device = page.core.hasDevice() ? state.manager?.hidDevice : null;
      const own = reportedScale?.device === device ? reportedScale : null;
      apply(own ?? { unitMm: expectedTriggerUnitMm(modelKey), maxTravel: 0 });
    },
  };
}

function rememberedTriggerUnits(): Record<string, unknown> {
  const stored = readStored(TRIGGER_UNIT_STORAGE_KEY);
  return isObject(stored) && !Array.isArray(stored) ? stored : {};
}

function expectedTriggerUnitMm(modelKey: string): number {
  const remembered = validTriggerUnitMm(rememberedTriggerUnits()[modelKey]);
  return remembered ?? heBoard(modelKey)?.travelStepMm ?? LEGACY_TRIGGER_UNIT_MM;
}

function rememberTriggerUnit(modelKey: string, unitMm: number): void {
  const units = rememberedTriggerUnits();
  if (units[modelKey] !== unitMm) writeStored(TRIGGER_UNIT_STORAGE_KEY, { ...units, [modelKey]: unitMm });
}
