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
import { SETTING_NAMES, SETTINGS } from "./keyboard-settings";

/** Highest brightness of a keyboard that hasn't reported it yet. */
const USUAL_BRIGHTEST = 85;

export type MechanicalModel = ReturnType<typeof mechanicalModel>;

/**
 * Returns the capabilities of the keyboard on screen. Each function looks them up again, since any connection may
 * change the model.
 */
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
    /** Returns the keyboard's name, which most messages begin with. */
    label: () => record()?.displayName ?? "mechanical keyboard",
    isActive,
    can,
    firmware,
    /** Returns whether the keyboard is one of the two R-Pro boards that can use a receiver. */
    isWireless,
    /** Returns the layers that the user can edit. Profiles keep the others as they are. */
    layers: (): readonly LayerOption[] =>
      isWireless()
        ? [...firmware().layers.offered, { layer: 2, label: "Layer 2" }, { layer: 3, label: "Layer 3" }]
        : firmware().layers.offered,
    /** Returns the names of the settings that can be changed. */
    settings: () => SETTING_NAMES.filter((name) => can(SETTINGS[name].needs)),
    hasAccentLight: () => can("accentLightLocation") !== "",
    accentLightLabel: () => can("accentLightLabel") || "Knob Light",
    brightest: () => firmware().backlight.steps ?? runtime.config?.lightMaxBrightness ?? USUAL_BRIGHTEST,
    speedSteps: () =>
      can("lightingSpeedSteps") || firmware().backlight.steps || runtime.config?.lightMaxSpeed || 4,
    accentSpeedSteps: () => can("lightingSpeedSteps") || runtime.config?.knobMaxSpeed || 4,

    /** Returns the keys that can be selected. On real keyboards, keys without a confirmed address are left out. */
    keys(): LayoutKey[] {
      const keys = state.layout?.keys ?? [];
      return runtime.manager?.isPreview ? [...keys] : keys.filter((key) => !key.hardwareUnverified);
    },

    effects: () => firmware().backlight.effects(state.layoutName),
    effect: (mode: unknown): LightingEffect => firmware().backlight.effect(state.layoutName, mode),
    /** Returns the effect that shows each key's own color, or -1 if there is none. */
    perKeyMode: () => firmware().backlight.perKeyMode(state.layoutName),
    rainbowMode: () => firmware().backlight.rainbowMode(state.layoutName),
    /** Values of `colorMode`. */
    rainbow: () => firmware().backlight.rainbow,
    oneColor: () => firmware().backlight.oneColor,
    /** Returns whether the page plays the effects, because the keyboard doesn't report the colors of its keys. */
    playsEffects: () => isActive() && firmware().backlight.isPlayed === true,
  };
}
