import type { ProfileDriver } from "../../core/controllers";
import type { ProfileData } from "../../core/state/profiles";
import type { MechanicalLightingState, MechanicalManager } from "../../devices/mechanical-manager";
import type { ApplyProgress } from "./apply-queue";
import type { MechanicalContext } from "./context";
import { forgetDefaultLayers } from "./default-layers";
import { withoutSettings } from "./keyboard-settings";
import { neutral, type SavedSettings, savedSettings, snapshot } from "./profile-data";
import { knownHardware, writeProfile } from "./profile-write";
import { byIndex, copyKeyMaps, isOpen, noEdits } from "./runtime";

export function createProfileDriver(context: MechanicalContext): ProfileDriver {
  const { model, runtime, ports, parts } = context;

  /** Finishes or drops the latest edits, which belong to the previous profile, before the next one is loaded. */
  async function settleEdits(): Promise<void> {
    await Promise.all([
      parts.cancelPendingKnobLightingApply(),
      parts.cancelPendingLightingApply(),
      parts.cancelPendingMacroSave(),
    ]);
    // The former profile already has the latest colors. If the keyboard refuses them, the next one must still be shown.
    await ports.runAction(null, parts.finishKeyColorApply);
  }

  function showLayers({ keyMaps }: SavedSettings): void {
    for (const [layer, entries] of keyMaps.entries()) {
      if (entries) runtime.keyMaps[layer] = byIndex(entries);
    }
  }

  function showLighting(lighting: MechanicalLightingState, { remembered }: SavedSettings): void {
    parts.showLighting(lighting, remembered.lightingColorValue);
    const { lastLightingMode, lastColorMode, lastLightingBrightness } = remembered;
    if (lastLightingMode) runtime.lastLightingMode = lastLightingMode;
    if (lastColorMode !== undefined) runtime.lastColorMode = lastColorMode;
    if (lastLightingBrightness) runtime.lastLightingBrightness = lastLightingBrightness;
  }

  /**
   * Returns a profile's macros in the format of the keyboard's family. If each board has its own size, the image
   * already contains it.
   */
  function macroImage({ macroData }: SavedSettings): Uint8Array | null {
    const { isSized, repair } = parts.macroMemory();
    if (!macroData || isSized) return macroData;
    parts.syncMacroMemoryFamily();
    const image = new Uint8Array(runtime.macroData.length);
    image.set(macroData.subarray(0, image.length));
    return repair?.(image).bytes ?? image;
  }

  /**
   * Shows what the keyboard has now, except for lights that the user has changed in the meantime. Those are written
   * next.
   */
  function showHardware(saved: SavedSettings, hasMacros = true): void {
    const { hardware } = runtime;
    if (!hardware) return;
    runtime.keyMaps = copyKeyMaps(hardware.keyMaps);
    runtime.keyColors = byIndex(hardware.keyColors.values());
    const isSettled = ({ revision, appliedRevision }: ApplyProgress) => revision === appliedRevision;
    if (hardware.lighting && isSettled(parts.lightingProgress())) showLighting(hardware.lighting, saved);
    if (hardware.knobLighting && isSettled(parts.knobLightingProgress())) {
      parts.showAccentLight(hardware.knobLighting);
    }
    if (hardware.macroData && hasMacros) parts.showMacroMemory(hardware.macroData);
    if (hardware.config) parts.showConfig(hardware.config);
    parts.render();
  }

  /**
   * Shows what the keyboard has after it has refused a part of a profile. Refused macros stay on the page, because the next
   * edit writes all macros.
   */
  async function showAfterRefusal(manager: MechanicalManager, saved: SavedSettings): Promise<void> {
    const { hardware } = runtime;
    const hasMacros = hardware?.macroData !== null;
    if (!hasMacros) parts.showMacroStatus("Not saved", "error");
    if (!hardware || !isOpen(manager)) return;
    const held = await knownHardware(context, manager).catch(() => null);
    if (held && runtime.manager === manager) showHardware({ ...saved, remembered: {} }, hasMacros);
  }

  /** Returns the keyboard's settings. Parts that couldn't be read are as on the page. */
  function held(): ProfileData {
    const known = Object.entries(runtime.hardware ?? {}).filter(([, part]) => part !== null);
    const { macroData } = runtime.hardware ?? {};
    return snapshot({
      ...context,
      runtime: { ...runtime, ...Object.fromEntries(known), underWay: noEdits() },
      parts: { ...parts, macroImage: () => macroData ?? parts.macroImage() },
    });
  }

  async function apply(data: ProfileData, { silent = false }: { silent?: boolean } = {}): Promise<boolean> {
    const saved = savedSettings(context, data);
    if (!saved) return false;
    await settleEdits();
    parts.stopLivePreview();
    const { keyColors, lighting, knobLighting, settings } = saved;
    const macroData = macroImage(saved);
    if (macroData) parts.macroMemory().validate?.(macroData);

    if (typeof data.riloSkin === "string") ports.setSkin(data.riloSkin);
    showLayers(saved);
    if (keyColors) runtime.keyColors = byIndex(keyColors);
    if (lighting) showLighting(lighting, saved);
    if (knobLighting) parts.showAccentLight(knobLighting);
    if (macroData) parts.showMacroMemory(macroData);
    runtime.config = { ...withoutSettings(runtime.config), ...runtime.hardware?.config, ...settings };
    parts.render();
    if (runtime.livePreview) parts.scheduleLivePreview();
    if (!silent) ports.log("Profile loaded", `${model.label()} settings staged.`);
    return true;
  }

  async function sync({ name, data }: { name: string; data: ProfileData }): Promise<boolean> {
    const { manager } = runtime;
    // The settings stay on the page until a keyboard is connected.
    if (!manager) return true;
    parts.stopLivePreview();
    const saved = savedSettings(context, data);
    try {
      if (!saved) throw new Error(`${model.label()} profile data is missing.`);
      if (data.layout && data.layout !== model.key())
        throw new Error("This profile belongs to a different keyboard model.");
      if (data.previewOnly && !manager.isPreview) {
        throw new Error("A local preview cannot overwrite a connected keyboard.");
      }
      await writeProfile(context, manager, { ...saved, macroData: macroImage(saved) });
      if (runtime.manager !== manager) return true;
      showHardware(saved);
      const written =
        model.settings().length > 0 ? "keymap, lighting, macros and settings" : "keymap, lighting and macros";
      ports.log("Profile hardware synchronized", `${name} · ${model.label()} ${written} verified.`);
      return true;
    } catch (error) {
      if (saved) await showAfterRefusal(manager, saved);
      throw error;
    } finally {
      if (runtime.livePreview) parts.scheduleLivePreview();
    }
  }

  return Object.freeze({
    get factoryReset() {
      return model.can("factoryReset");
    },
    async settled() {
      await parts.inTurn(() => {});
      // What the keyboard reports before that would be older than the page.
      await parts.lightsWritten();
      await parts.takeLastChanges();
    },
    snapshot: () => snapshot(context),
    held,
    neutral: () => neutral(context),
    apply: (data, options) => parts.duringHardwareSync(() => apply(data, options)),
    sync: (profile) => parts.duringHardwareSync(() => sync(profile)),
    hydrate: () =>
      parts.duringHardwareSync(() => {
        // After a reset, the keyboard's current actions are the factory ones.
        forgetDefaultLayers(model.key());
        return parts.hydrate();
      }),
  } satisfies ProfileDriver);
}
