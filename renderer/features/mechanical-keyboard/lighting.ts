/*
 * Keeps the choices in `runtime`, the page and the keyboard's backlight in step. A control changes
 * `runtime` and the page at once and schedules a write; `writeLatest` later writes the state of
 * that moment, reads it back and adopts the result. `showHeld` goes the other way and brings the
 * page to what the keyboard reports. `runtime.hardware.lighting` records the last backlight read
 * from the keyboard and is null while a write is unconfirmed. `holdLighting` uses that record to
 * skip needless writes, and bypasses the queue.
 */
import type { MechanicalController } from "../../core/controllers";
import { rSeriesNeedsEffectSelection } from "../../devices/mechanical-keyboard/r-series-lighting";
import type { MechanicalLightingState, MechanicalManager } from "../../devices/mechanical-manager";
import { type ApplyProgress, createApplyQueue, type Turn } from "./apply-queue";
import type { MechanicalContext } from "./context";
import {
  type Backlight,
  chooseColor,
  chooseEffect,
  dim,
  switchOff,
  switchOn,
  switchRainbow,
} from "./lighting-edits";
import { COLOR_REST_MS, createLightingPanel, pickedColor, rgb } from "./lighting-panel";
import { readUntilTaken } from "./read-back";

export interface Lighting extends Pick<MechanicalController, "lightingPreview"> {
  renderLighting(): void;
  notifyLightingChange(): void;
  queueLightingApply(delay?: number): void;
  /** Drops waiting edits. Resolves when no write is running. */
  cancelPendingLightingApply(): Promise<void>;
  lightingProgress(): ApplyProgress;
  /** Writes the backlight if the keyboard has a different one. After that, `runtime.hardware` has it too. */
  holdLighting(target: MechanicalLightingState, manager: MechanicalManager): Promise<void>;
}

export function createLighting(context: MechanicalContext): Lighting {
  const { dom, model, runtime, parts, ports } = context;
  const queue = createApplyQueue(context, writeLatest, showHeld);
  const showBacklight = createLightingPanel(context, {
    chooseEffect: (mode) => {
      // Choosing the active effect again causes no write and keeps the selection.
      if (mode === runtime.lighting.mode) return;
      runtime.selectedForColor = false;
      edit(chooseEffect(model, runtime, mode));
    },
    chooseDirection: (direction) => edit({ lighting: { ...runtime.lighting, direction } }),
  });

  function renderLighting(): void {
    showBacklight();
    parts.renderKnobLighting();
    notifyLightingChange();
  }

  // Updates the previews without redrawing the panel, which is enough while a control is being
  // moved.
  function notifyLightingChange(): void {
    ports.onLightingChange(lightingPreview());
    parts.syncRSeriesLightingPreview();
  }

  /** Makes a choice that affects which other choices are available. */
  function edit(changes: Partial<Backlight>): void {
    // `runtime` has to change first, because the rendering below and the later write both read
    // from it.
    Object.assign(runtime, changes);
    renderLighting();
    parts.renderKeyboard();
    queue.schedule(0);
  }

  /** Follows a slider or a color picker while the user moves it. */
  function adjust(changes: Partial<Backlight>, rest?: number): void {
    // The panel isn't redrawn, since the control in the user's hand already shows its value.
    Object.assign(runtime, changes);
    notifyLightingChange();
    queue.schedule(rest);
  }

  dom.mechanicalLightingPower.addEventListener("input", ({ target }) => {
    parts.clearRSeriesPreviewPresses();
    const { checked } = target as HTMLInputElement;
    edit(checked ? switchOn(model, runtime) : switchOff(model, runtime));
  });
  dom.mechanicalRainbow.addEventListener("input", () =>
    edit(switchRainbow(model, runtime, dom.mechanicalRainbow.checked)),
  );
  dom.mechanicalBrightness.addEventListener("input", () => {
    ports.ranges.updateRangeProgress(dom.mechanicalBrightness);
    adjust(dim(model, runtime, Number(dom.mechanicalBrightness.value)));
  });
  dom.mechanicalSpeed.addEventListener("input", () => {
    ports.ranges.updateRangeProgress(dom.mechanicalSpeed);
    // Replaces the object instead of changing it in place. The live preview keeps the object it
    // started with, to compare its mode with the current one.
    adjust({ lighting: { ...runtime.lighting, speed: Number(dom.mechanicalSpeed.value) } });
  });
  // A color picker can send many events while it is dragged, so it passes a pause of its own.
  dom.mechanicalColor.addEventListener("input", () =>
    adjust(chooseColor(model, runtime, pickedColor(dom.mechanicalColor)), COLOR_REST_MS),
  );

  async function writeLatest({ manager, isLatest }: Turn): Promise<void> {
    // A copy, so that edits made during the write don't alter what the read-back is compared with.
    const target = { ...runtime.lighting, paletteIndex: 0 };
    const written = await writeVerifiedLighting(target, manager);
    // A newer edit is waiting. Adopting the result now would undo it: with brightness 3 just
    // written and the slider already at 4, the slider would jump back.
    if (!isLatest()) return;
    runtime.lighting = written;
    renderLighting();
    ports.saveActiveProfile();
    logApplied(target);
    // A change of effect ends the running preview loop, so it is started again here.
    if (runtime.livePreview) parts.scheduleLivePreview();
  }

  function logApplied({ mode }: MechanicalLightingState): void {
    ports.log("Lighting applied", model.effect(mode).label);
  }

  // Returns whether the keyboard has what the page asked for. If an edit arrived during the read,
  // it returns false and changes nothing.
  async function showHeld({ manager, isLatest }: Turn): Promise<boolean> {
    const target = { ...runtime.lighting, paletteIndex: 0 };
    const read = await manager.readLighting();
    if (!isLatest()) return false;
    // Compared before the mode is replaced below, which would hide a refused effect. With 15
    // chosen and 1 read, this is false and the page continues with mode 1.
    const isHeld = differing(target, read).length === 0;
    const held = adopt({ ...runtime.lighting, mode: read.mode }, read);
    if (runtime.hardware) runtime.hardware.lighting = { ...held };
    parts.showLighting(held);
    renderLighting();
    parts.renderKeyboard();
    ports.saveActiveProfile();
    if (isHeld) logApplied(target);
    return isHeld;
  }

  /** Writes the backlight and returns what the keyboard then has. */
  async function writeVerifiedLighting(
    target: MechanicalLightingState,
    manager: MechanicalManager,
  ): Promise<MechanicalLightingState> {
    // Has to be read before the next line clears the record.
    const appliedMode = runtime.hardware?.lighting?.mode;
    // If the write or its check throws, the record stays null, and the next `holdLighting` writes
    // again instead of relying on an outdated state.
    if (runtime.hardware) runtime.hardware.lighting = null;
    if (rSeriesNeedsEffectSelection(appliedMode, target.mode)) await manager.setLightingEffect(target.mode);
    await manager.writeLighting(target);
    // On failure, the error names the fields that differ, as in "lighting verification failed:
    // mode".
    const read = await readUntilTaken(
      () => manager.readLighting(),
      (actual) => differing(target, actual),
      (fields) => `${model.label()} lighting verification failed: ${fields.join(", ")}.`,
    );
    const taken = adopt(target, read);
    // Another keyboard may have been connected during the awaits, and its record must not receive
    // this backlight.
    if (runtime.hardware && runtime.manager === manager) runtime.hardware.lighting = { ...taken };
    return taken;
  }

  // Returns the names of the fields that don't match. The firmware decides what counts as a
  // difference; an empty list means that the target is held.
  function differing(target: MechanicalLightingState, actual: MechanicalLightingState): string[] {
    return model.firmware().backlight.readbackIssues(model.key(), target, actual);
  }

  function adopt(target: MechanicalLightingState, read: MechanicalLightingState): MechanicalLightingState {
    return model.firmware().backlight.adopt(model.key(), target, read);
  }

  function lightingPreview(): ReturnType<Lighting["lightingPreview"]> {
    const { lighting, lightingColorValue, knobLighting, config, keyColors, liveKeyColors } = runtime;
    const color = rgb({ ...lighting, value: lightingColorValue });
    // Until a first frame has arrived, the preview uses the keys' own colors.
    const liveColors = parts.usesLiveKeyColors() && liveKeyColors.size > 0;
    // `power` is 1 while the lights are off (mode 0) and 0 while they are on. The key colors are
    // copied into a new map, so a receiver can't change those in `runtime`.
    return {
      lighting: {
        ...lighting,
        power: lighting.mode === 0 ? 1 : 0,
        fullColor: lighting.colorMode === model.rainbow() ? 1 : 0,
        foregroundColor: color,
        backgroundColor: color,
        liveColors,
        brightnessMax: model.brightest(),
        speedMax: model.speedSteps(),
      },
      keyColors: new Map(liveColors ? liveKeyColors : keyColors),
      knobLighting: model.hasAccentLight()
        ? {
            ...knobLighting,
            color: rgb(knobLighting),
            brightnessMax: config?.knobMaxBrightness ?? 85,
            speedMax: model.accentSpeedSteps(),
          }
        : null,
    };
  }

  return {
    lightingPreview,
    renderLighting,
    notifyLightingChange,
    queueLightingApply: queue.schedule,
    cancelPendingLightingApply: queue.cancel,
    lightingProgress: queue.progress,

    async holdLighting(target, manager) {
      const { hardware } = runtime;
      // A missing record counts as different, so the backlight is then written.
      if (!hardware?.lighting || differing(target, hardware.lighting).length > 0) {
        await writeVerifiedLighting(target, manager);
      } else hardware.lighting = adopt(target, hardware.lighting);
    },
  };
}
