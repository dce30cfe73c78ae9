import { errorMessage } from "../../core/texts";
import { sameBytes } from "../../devices/hid/bytes";
import type {
  AccentLightingState,
  KeyColorEntry,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../../devices/mechanical-manager";
import {
  normalizeProSeriesAccentLighting,
  proSeriesAccentReadbackIssues,
  proSeriesAdoptAccentReadback,
} from "../../devices/pro-keyboard/pro-series-lighting";
import { modelMinimumFirmware } from "../../registry";
import type { MechanicalContext } from "./context";
import { defaultLayers } from "./default-layers";
import { reported, SETTING_NAMES } from "./keyboard-settings";
import { rememberedBrightness } from "./lighting-edits";
import { byIndex, type HardwareMirror, isOpen, type LayerMaps } from "./runtime";

export interface HardwareAnswers {
  layers: readonly (readonly MechanicalKeyEntry[])[];
  keyColors: readonly KeyColorEntry[];
  lighting: MechanicalLightingState;
  knobLighting: AccentLightingState | null;
  macroData: ArrayLike<number>;
  config: MechanicalKeyboardConfig;
}

export interface HardwareRead {
  /**
   * Reads everything from the keyboard and shows it. Returns false if there is no keyboard or it was disconnected
   * meanwhile.
   */
  hydrate(): Promise<boolean>;
  readConfig(manager: MechanicalManager): Promise<MechanicalKeyboardConfig>;
  /** Shows what the keyboard has reported. Settings that it doesn't report stay those of the profile. */
  showConfig(config: MechanicalKeyboardConfig): void;
  readHardware(manager: MechanicalManager, config: MechanicalKeyboardConfig): Promise<HardwareAnswers>;
  rememberHardwareState(answers: HardwareAnswers): HardwareMirror;
  /** Shows the backlight and updates what the page remembers of it. `storedValue` is the color value from a profile. */
  showLighting(lighting: MechanicalLightingState, storedValue?: number): void;
  showAccentLight(lighting: AccentLightingState): void;
  /** Takes over changes that the user has made on the keyboard itself. */
  followKeyboardChanges(manager: MechanicalManager): Promise<void>;
  /** Takes over the latest of these changes now, before another profile is chosen. They belong to the current one. */
  takeLastChanges(): Promise<void>;
  schedulePhysicalSettingsRefresh(): void;
  cancelPhysicalSettingsRefresh(): void;
}

type FunctionState = Pick<HardwareAnswers, "config" | "lighting"> & { knobLighting: AccentLightingState };

/** Pause before settings are read. Turning the keyboard's knob reports many changes. */
const REFRESH_MS = 500;

export function differingFields(fields: readonly string[], one: object, other: object): string[] {
  const value = (record: object, field: string) => Number(record[field as keyof typeof record]);
  // A field that both records lack doesn't differ.
  return fields.filter((field) => !Object.is(value(one, field), value(other, field)));
}

/**
 * Returns why a keyboard's firmware is too old for the studio, or "" if it isn't. `minimum` is 0 for models without
 * one.
 */
export function firmwareRefusal(
  name: string,
  minimum: number,
  firmware: MechanicalKeyboardConfig["firmware"],
): string {
  const reported = Number.parseFloat(String(firmware));
  if (minimum === 0 || reported >= minimum) return "";
  const found = Number.isNaN(reported) ? "unknown" : reported;
  return `${name} requires firmware ${minimum} or newer. Connected keyboard reports firmware ${found}.`;
}

export function createHardwareRead(context: MechanicalContext): HardwareRead {
  const { state, model, runtime, ports, parts } = context;
  let refreshTimer: ReturnType<typeof setTimeout> | undefined;

  const readConfig = async (manager: MechanicalManager) =>
    reported(model.firmware(), await manager.getKeyboardConfig());

  async function readHardware(
    manager: MechanicalManager,
    config: MechanicalKeyboardConfig,
  ): Promise<HardwareAnswers> {
    const layers = [0, 1, 2, 3].slice(0, model.firmware().layers.count);
    // The manager sends these requests one after the other.
    const [keyMaps, keyColors, lighting, macroData, knobLighting] = await Promise.all([
      Promise.all(layers.map((layer) => manager.readKeyMap(layer))),
      manager.readKeyColors(),
      manager.readLighting(),
      manager.readMacroData(),
      model.hasAccentLight() ? (manager.readKnobLighting?.() ?? null) : null,
    ]);
    return { config, layers: keyMaps, keyColors, lighting, macroData, knobLighting };
  }

  /** Repairs macros in which earlier versions stored keys as mouse buttons. These keyboards can't play them. */
  async function repairMacros(manager: MechanicalManager, answers: HardwareAnswers): Promise<number> {
    const repaired = parts.macroMemory().repair?.(Uint8Array.from(answers.macroData));
    if (!repaired?.repairedEvents) return 0;
    const { bytes, repairedEvents } = repaired;
    await manager.writeMacroData(bytes);
    answers.macroData = await manager.readMacroData();
    if (!sameBytes(answers.macroData, bytes)) {
      throw new Error(`${model.label()} repaired macro data did not verify.`);
    }
    return repairedEvents;
  }

  function showLighting(lighting: MechanicalLightingState, storedValue?: number): void {
    runtime.lighting = { ...lighting };
    runtime.lightingColorValue = model.firmware().backlight.baseValue(lighting, storedValue);
    if (lighting.mode !== 0) runtime.lastLightingMode = lighting.mode;
    if (model.effect(lighting.mode).color) runtime.lastColorMode = lighting.colorMode;
    Object.assign(runtime, rememberedBrightness(model, lighting));
  }

  function showConfig(config: MechanicalKeyboardConfig): void {
    runtime.config = { ...runtime.config, ...config };
    if (runtime.hardware) runtime.hardware.config = { ...config };
  }

  function showAccentLight(lighting: AccentLightingState): void {
    runtime.knobLighting = normalizeProSeriesAccentLighting(model.key(), lighting);
  }

  function rememberHardwareState(answers: HardwareAnswers): HardwareMirror {
    const { lighting, knobLighting, config } = answers;
    const hardware = {
      keyMaps: layerMaps(answers),
      keyColors: byIndex(answers.keyColors),
      lighting: { ...lighting },
      knobLighting: knobLighting && { ...knobLighting },
      macroData: Array.from(answers.macroData),
      config: { ...config },
    };
    runtime.hardware = hardware;
    return hardware;
  }

  /**
   * Takes over the keyboard's changes, also into the profile, which the next connection writes. Returns their names, or
   * null if the user has edited the page in the meantime.
   */
  async function takeChanges(manager: MechanicalManager): Promise<string[] | null> {
    const { hardware } = runtime;
    const edits = () => [
      runtime.manager,
      runtime.hardware,
      // Every write replaces these records.
      ...[hardware?.lighting, hardware?.knobLighting, hardware?.config],
      ...[parts.lightingProgress(), parts.knobLightingProgress()].flatMap((queue) => [
        queue.revision,
        queue.generation,
      ]),
    ];
    const before = edits();
    if (!hardware?.lighting || !hardware.config || parts.lightingEditPending()) return null;
    const found = (await manager.readFunctionState?.()) as FunctionState | undefined;
    if (!found || parts.lightingEditPending() || edits().some((value, place) => value !== before[place])) {
      return null;
    }

    const { lighting, knobLighting } = found;
    const config = reported(model.firmware(), found.config);
    const changes: string[] = [];
    const { backlight } = model.firmware();
    if (backlight.readbackIssues(model.key(), hardware.lighting, lighting).length > 0) {
      changes.push("lighting");
      const { mode, colorMode } = lighting;
      // Values that the effect doesn't use may still be those of another profile.
      hardware.lighting = backlight.adopt(model.key(), { ...runtime.lighting, mode, colorMode }, lighting);
      showLighting(hardware.lighting);
    }
    const known = model.hasAccentLight() && hardware.knobLighting;
    if (known && proSeriesAccentReadbackIssues(model.key(), known, knobLighting).length > 0) {
      changes.push(model.accentLightLabel());
      const shown = runtime.knobLighting;
      const { mode, colorMode } = knobLighting;
      const expected = { ...shown, mode: mode || shown.mode, colorMode };
      hardware.knobLighting = proSeriesAdoptAccentReadback(model.key(), expected, knobLighting);
      showAccentLight(hardware.knobLighting);
    }
    if (differingFields(SETTING_NAMES, hardware.config, config).length > 0) {
      changes.push("settings");
      showConfig(config);
    }
    if (changes.length > 0) {
      parts.render();
      ports.saveActiveProfile();
    }
    if (changes[0] === "lighting" && runtime.livePreview) parts.scheduleLivePreview();
    return changes;
  }

  /** In the background, the page sends no requests of its own. */
  function mayAsk(manager: MechanicalManager): boolean {
    return runtime.manager === manager && isOpen(manager) && !runtime.backgrounded && !document.hidden;
  }

  async function refreshSettings(): Promise<void> {
    const { manager } = runtime;
    if (!manager) return;
    try {
      // The keyboard reports a change only once, so it is asked again if an answer gets lost.
      const changes = await takeChanges(manager).catch(() => takeChanges(manager));
      // The user's current edits come first.
      if (!changes && runtime.manager === manager) schedulePhysicalSettingsRefresh();
    } catch (error) {
      if (runtime.manager === manager) ports.log("Keyboard settings refresh", errorMessage(error));
    }
  }

  function schedulePhysicalSettingsRefresh(): void {
    clearTimeout(refreshTimer);
    refreshTimer = setTimeout(refreshSettings, REFRESH_MS);
  }

  return {
    readConfig,
    showConfig,
    readHardware,
    rememberHardwareState,
    showLighting,
    showAccentLight,
    schedulePhysicalSettingsRefresh,
    cancelPhysicalSettingsRefresh: () => clearTimeout(refreshTimer),

    async hydrate() {
      const { manager } = runtime;
      if (!manager) return false;
      parts.syncMacroMemoryFamily();
      const config = await readConfig(manager);
      const refusal = firmwareRefusal(model.label(), modelMinimumFirmware(model.key()), config.firmware);
      if (refusal) throw new Error(refusal);
      const answers = await readHardware(manager, config);
      const repaired = await repairMacros(manager, answers);
      // If the keyboard was disconnected, ignore everything that was read.
      if (runtime.manager !== manager) return false;

      const { layers, keyColors, lighting, knobLighting, macroData } = answers;
      parts.showMacroMemory(macroData);
      runtime.config = config;
      runtime.keyMaps = layerMaps(answers);
      runtime.keyColors = byIndex(keyColors);
      showLighting(lighting);
      if (knobLighting) showAccentLight(knobLighting);
      const held = layerMaps({ layers });
      runtime.factoryKeyMaps = manager.isPreview ? held : defaultLayers(model.key(), held);
      rememberHardwareState(answers);

      parts.render();
      if (runtime.livePreview && state.activeTab === "lighting") parts.scheduleLivePreview();
      if (repaired > 0) {
        const events = repaired === 1 ? "event" : "events";
        ports.log(
          "Macro data repaired",
          `${repaired} keyboard ${events} restored from the earlier mouse encoding.`,
        );
        ports.saveActiveProfile();
      }
      return true;
    },

    async takeLastChanges() {
      const { manager } = runtime;
      // A keyboard that doesn't answer doesn't get the next profile either, and the page says so then.
      if (manager && mayAsk(manager)) await takeChanges(manager).catch(() => {});
    },

    async followKeyboardChanges(manager) {
      const changes = mayAsk(manager) && (await takeChanges(manager));
      if (changes && changes.length > 0) ports.log("Changed on the keyboard", changes.join(", "));
    },
  };
}

function layerMaps({ layers }: Pick<HardwareAnswers, "layers">): LayerMaps {
  return [0, 1, 2, 3].map((layer) => byIndex(layers[layer] ?? [])) as LayerMaps;
}
