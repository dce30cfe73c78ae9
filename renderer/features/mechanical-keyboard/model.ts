import type { LightingEffect } from "../../devices/lighting-effect";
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
import { keyboardFirmware, type LayerOption } from "./firmwares";

/** The brightest step of a keyboard that hasn't said it yet. */
const USUAL_BRIGHTEST = 85;

export type MechanicalModel = ReturnType<typeof mechanicalModel>;

/** The keyboard on screen. It can change with every connection, so each answer is found anew. */
export function mechanicalModel(
  state: MechanicalContext["state"],
  runtime: Pick<MechanicalContext["runtime"], "manager" | "config">,
) {
  const record = () => peripheralModel(state.layoutName);
  const can = <Name extends Capability>(name: Name): ModelCapabilities[Name] =>
    (record()?.capabilities ?? DEFAULT_CAPABILITIES)[name];
  const firmware = () => keyboardFirmware(state.layoutName);
  const isActive = () => isMechanicalFamily(familyForModel(state.layoutName));
  const isWireless = () => state.layoutName === OV87_R_PRO_LAYOUT || state.layoutName === OV100_R_PRO_LAYOUT;

  return {
    key: () => state.layoutName,
    /** Most messages begin with it. */
    label: () => record()?.displayName ?? "mechanical keyboard",
    isActive,
    can,
    firmware,
    /** The two R-Pro boards that can be on a receiver. */
    isWireless,
    /** The layers that can be edited. The others are kept in profiles as they are. */
    layers: (): readonly LayerOption[] =>
      isWireless()
        ? [...firmware().layers.offered, { layer: 2, label: "Layer 2" }, { layer: 3, label: "Layer 3" }]
        : firmware().layers.offered,
    hasAccentLight: () => can("accentLightLocation") !== "",
    accentLightLabel: () => can("accentLightLabel") || "Knob Light",
    brightest: () => firmware().backlight.steps ?? runtime.config?.lightMaxBrightness ?? USUAL_BRIGHTEST,
    speedSteps: () =>
      can("lightingSpeedSteps") || firmware().backlight.steps || runtime.config?.lightMaxSpeed || 4,
    accentSpeedSteps: () => can("lightingSpeedSteps") || runtime.config?.knobMaxSpeed || 4,

    /** Keys that can be chosen: the address of the others isn't confirmed, which matters to a real keyboard only. */
    keys(): LayoutKey[] {
      const keys = state.layout?.keys ?? [];
      return runtime.manager?.isPreview ? [...keys] : keys.filter((key) => !key.hardwareUnverified);
    },

    effects: () => firmware().backlight.effects(state.layoutName),
    effect: (mode: unknown): LightingEffect => firmware().backlight.effect(state.layoutName, mode),
    /** -1 where there is no such effect. */
    perKeyMode: () => firmware().backlight.perKeyMode(state.layoutName),
    rainbowMode: () => firmware().backlight.rainbowMode(state.layoutName),
    /** Values of `colorMode`. */
    rainbow: () => firmware().backlight.rainbow,
    oneColor: () => firmware().backlight.oneColor,
    /** The page plays the effects, since the keyboard doesn't tell what its keys show. */
    playsEffects: () => isActive() && firmware().backlight.isPlayed === true,
  };
}
