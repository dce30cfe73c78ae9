import type { LightingEffect } from "../../devices/lighting-effect";
import {
  rSeriesLightingEffect,
  rSeriesLightingEffects,
  rSeriesPerKeyMode,
  rSeriesRainbowMode,
} from "../../devices/mechanical-keyboard/r-series-lighting";
import {
  proSeriesLightingEffect,
  proSeriesLightingEffects,
  proSeriesPerKeyMode,
  proSeriesRainbowMode,
} from "../../devices/pro-keyboard/pro-series-lighting";
import {
  type Capability,
  DEFAULT_CAPABILITIES,
  familyForModel,
  isMechanicalFamily,
  type ModelCapabilities,
  OV87_R_PRO_LAYOUT,
  OV100_R_PRO_LAYOUT,
  peripheralModel,
} from "../../registry";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalContext } from "./context";

export interface LayerOption {
  readonly layer: number;
  readonly label: string;
}

const BASE: LayerOption = { layer: 0, label: "Base" };
const BASE_AND_FN: readonly LayerOption[] = [BASE, { layer: 1, label: "Fn" }];
const FOUR_LAYERS: readonly LayerOption[] = [
  ...BASE_AND_FN,
  { layer: 2, label: "Layer 2" },
  { layer: 3, label: "Layer 3" },
];
/** Each of its layers is there twice, for Windows and for macOS. */
const VIA_LAYERS: readonly LayerOption[] = [BASE, { layer: 2, label: "Fn" }];

export type MechanicalModel = ReturnType<typeof mechanicalModel>;

/** The keyboard on screen. It can change with every connection, so each answer is found anew. */
export function mechanicalModel(
  state: MechanicalContext["state"],
  runtime: Pick<MechanicalContext["runtime"], "manager" | "config">,
) {
  const record = () => peripheralModel(state.layoutName);
  const can = <Name extends Capability>(name: Name): ModelCapabilities[Name] =>
    (record()?.capabilities ?? DEFAULT_CAPABILITIES)[name];
  const family = () => familyForModel(state.layoutName);
  const isRPro = () => family() === "r-pro-keyboard";
  const isWireless = () => state.layoutName === OV87_R_PRO_LAYOUT || state.layoutName === OV100_R_PRO_LAYOUT;
  const isPro = () => isRPro() || family() === "pro-keyboard";

  return {
    key: () => state.layoutName,
    /** Most messages begin with it. */
    label: () => record()?.displayName ?? "mechanical keyboard",
    isActive: () => isMechanicalFamily(family()),
    can,
    isRPro,
    /** R-Pro boards and the one with VIA firmware too. */
    isPro,
    isRSeries: () => family() === "mechanical-keyboard",
    isVia: () => can("viaMacros"),
    /** The two R-Pro boards that can be on a receiver. */
    isWireless,
    /** The layers that can be edited. A PRO board's others are kept in profiles as they are. */
    layers: (): readonly LayerOption[] =>
      isWireless() ? FOUR_LAYERS : can("viaMacros") ? VIA_LAYERS : BASE_AND_FN,
    hasAccentLight: () => can("accentLightLocation") !== "",
    accentLightLabel: () => can("accentLightLabel") || "Knob Light",
    speedSteps: () => can("lightingSpeedSteps") || runtime.config?.lightMaxSpeed || 4,
    accentSpeedSteps: () => can("lightingSpeedSteps") || runtime.config?.knobMaxSpeed || 4,

    /** Keys that can be chosen: the address of the others isn't confirmed, which matters to a real keyboard only. */
    keys(): LayoutKey[] {
      const keys = state.layout?.keys ?? [];
      return runtime.manager?.isPreview ? [...keys] : keys.filter((key) => !key.hardwareUnverified);
    },

    effects: (): readonly LightingEffect[] =>
      isPro() ? proSeriesLightingEffects(state.layoutName) : rSeriesLightingEffects(state.layoutName),
    effect: (mode: unknown): LightingEffect =>
      isPro()
        ? proSeriesLightingEffect(state.layoutName, mode)
        : rSeriesLightingEffect(state.layoutName, mode),
    /** -1 where there is no such effect. */
    perKeyMode: () => (isPro() ? proSeriesPerKeyMode(state.layoutName) : rSeriesPerKeyMode(state.layoutName)),
    rainbowMode: () =>
      isPro() ? proSeriesRainbowMode(state.layoutName) : rSeriesRainbowMode(state.layoutName),
    /** As values of `colorMode` */
    rainbow: () => (isPro() ? 1 : 0),
    oneColor: () => (isPro() ? 0 : 1),
  };
}
