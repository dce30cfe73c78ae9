/*
 * Connects the panel's accent light controls with the keyboard. An input changes
 * `runtime.knobLighting` at once and schedules a turn in the apply queue. The turn writes the
 * newest state, reads it back and shows what the keyboard took. `runtime.hardware.knobLighting` is
 * kept apart from it: it holds what the keyboard is known to have, or null while that is
 * uncertain. Writes for `holdKnobLighting` share the verified write but don't pass through the
 * queue.
 */
import { setText } from "../../core/texts";
import type { AccentLightingState, MechanicalManager } from "../../devices/mechanical-manager";
import {
  normalizeProSeriesAccentLighting,
  proSeriesAccentLightEffects,
  proSeriesAccentReadbackIssues,
  proSeriesAdoptAccentReadback,
} from "../../devices/pro-keyboard/pro-series-lighting";
import {
  chooseAccentColor,
  chooseAccentEffect,
  shownAccentEffect,
  switchAccentRainbow,
} from "./accent-edits";
import { type ApplyProgress, createApplyQueue, type Turn } from "./apply-queue";
import type { MechanicalContext } from "./context";
import { createEffectButtons } from "./effect-buttons";
import { COLOR_REST_MS, pickedColor, showColor } from "./lighting-panel";
import { readUntilTaken } from "./read-back";

/** The second light zone: around the knob, along the edge or behind the logo. */
export interface AccentLight {
  renderKnobLighting(): void;
  /** Drops waiting edits. Resolves when no write is running. */
  cancelPendingKnobLightingApply(): Promise<void>;
  knobLightingProgress(): ApplyProgress;
  /** Writes the light if the keyboard has a different one. After that, `runtime.hardware` has it too. */
  holdKnobLighting(target: AccentLightingState, manager: MechanicalManager): Promise<void>;
}

/** Functions that a keyboard's manager has if there is such a light. */
type AccentLightManager = Required<Pick<MechanicalManager, "readKnobLighting" | "writeKnobLighting">>;

export function createAccentLight(context: MechanicalContext): AccentLight {
  const { dom, model, runtime, parts, ports } = context;
  const queue = createApplyQueue(context, writeLatest, showHeld);
  // The comparison uses the shown effect, not `light.mode`, because the keyboard may run a mode
  // that the panel doesn't offer. Choosing the button that is already shown writes nothing.
  const effects = createEffectButtons(dom.proKnobLightModes, (effect) => {
    const { knobLighting: light } = runtime;
    if (effect.mode !== shownAccentEffect(model.key(), light)?.mode) {
      edit(chooseAccentEffect(model.key(), light, effect));
    }
  });

  function renderKnobLighting(): void {
    const section = dom.proKnobLightControls;
    section.hidden = !model.hasAccentLight();
    section.ariaHidden = String(section.hidden);
    // Without such a light, the remaining controls keep their old values, which nobody sees in the
    // hidden section.
    if (section.hidden) return;
    showLabel(model.accentLightLabel());

    const { knobLighting: light, config } = runtime;
    // Only an explicit false counts as off, so a light without the field appears lit.
    const lit = light.enabled !== false;
    const rainbow = light.colorMode === 1;
    const effect = shownAccentEffect(model.key(), light);
    dom.proKnobLightPower.checked = lit;
    dom.proKnobLightRainbow.checked = rainbow;
    dom.proKnobLightRainbow.disabled = !lit;
    const offered = proSeriesAccentLightEffects(model.key());
    // Mode -1 stands for no effect, for when the model has none to show.
    effects.show([{ label: "", effects: offered }], effect?.mode ?? -1, lit);

    const { proKnobLightBrightness: brightness, proKnobLightSpeed: speed, proKnobLightColor: color } = dom;
    // Limits are set before values because a range input clamps its value to its maximum: 85 would
    // become 50 while an old maximum of 50 still applied. Without a config, the limit is 85.
    brightness.max = String(config?.knobMaxBrightness ?? 85);
    speed.max = String(model.accentSpeedSteps());
    ports.ranges.setRangeValue(brightness, light.brightness);
    ports.ranges.setRangeValue(speed, light.speed);
    brightness.disabled = !lit;
    // The speed slider needs both a lit light and an effect that has a speed.
    speed.disabled = !(lit && effect?.speed);
    showColor(color, light);
    color.disabled = !lit || rainbow;
  }

  function showLabel(label: string): void {
    const { proKnobLightControls: section, proKnobLightColor: color } = dom;
    setText(section.querySelector("h3"), label);
    setText(color.labels?.[0]?.querySelector("span"), `${label} color`);
    section.ariaLabel = `${label} controls`;
    color.ariaLabel = `${label} color`;
    color.title = `${label} color — available for solid-color effects`;
    dom.proKnobLightModes.ariaLabel = `${label} effects`;
  }

  function show(light: AccentLightingState): void {
    // Must come first, since the panel is rendered from the runtime.
    runtime.knobLighting = light;
    renderKnobLighting();
    parts.renderEdgeLight();
    parts.renderKeyColors();
    parts.notifyLightingChange();
  }

  // The panel shows the edit immediately, while `rest` is passed to the queue for the write.
  function edit(light: AccentLightingState, rest = 0): void {
    show(light);
    queue.schedule(rest);
  }

  /** Changes a value while the user drags. Previews are updated once the keyboard has it. */
  function slide(slider: HTMLInputElement, field: "brightness" | "speed"): void {
    ports.ranges.updateRangeProgress(slider);
    // Skips `show`, so a drag doesn't rerender the panel and previews at every step. The slider's
    // value is a string and must become a number.
    runtime.knobLighting = { ...runtime.knobLighting, [field]: Number(slider.value) };
    queue.schedule();
  }

  dom.proKnobLightPower.addEventListener("input", () =>
    edit({ ...runtime.knobLighting, enabled: dom.proKnobLightPower.checked }),
  );
  dom.proKnobLightRainbow.addEventListener("input", () =>
    edit(switchAccentRainbow(model.key(), runtime.knobLighting, dom.proKnobLightRainbow.checked)),
  );
  dom.proKnobLightBrightness.addEventListener("input", () => slide(dom.proKnobLightBrightness, "brightness"));
  dom.proKnobLightSpeed.addEventListener("input", () => slide(dom.proKnobLightSpeed, "speed"));
  dom.proKnobLightColor.addEventListener("input", () => {
    const color = pickedColor(dom.proKnobLightColor);
    // A color input fires repeatedly while the user drags in the picker, so this edit passes a
    // rest time, unlike the others.
    edit(chooseAccentColor(model.key(), runtime.knobLighting, color), COLOR_REST_MS);
  });

  async function writeLatest({ manager, isLatest }: Turn): Promise<void> {
    if (!model.hasAccentLight()) return;
    // Taken from the runtime when the turn runs, not when it was scheduled. Several quick edits
    // therefore end in one target, the newest.
    const target = normalizeProSeriesAccentLighting(model.key(), runtime.knobLighting);
    const written = await writeVerifiedKnobLighting(target, manager);
    // A newer edit may have arrived during the write. Showing this result would replace that edit
    // in the runtime with older values.
    if (!isLatest()) return;
    show(written);
    ports.saveActiveProfile();
    logApplied(written);
  }

  function logApplied({ enabled, mode }: AccentLightingState): void {
    // Looks for the exact mode, so a mode outside the panel's list is logged by number, such as
    // "Mode 7", rather than under the name of a similar effect.
    const effect = proSeriesAccentLightEffects(model.key()).find((each) => each.mode === mode);
    ports.log(`${model.accentLightLabel()} applied`, enabled ? (effect?.label ?? `Mode ${mode}`) : "Off");
  }

  // Reads the light without writing, adopts it in the panel and returns whether the keyboard
  // already has what was wanted. A turn that is no longer the latest returns false and changes
  // nothing.
  async function showHeld({ manager, isLatest }: Turn): Promise<boolean> {
    const target = normalizeProSeriesAccentLighting(model.key(), runtime.knobLighting);
    const held = await (manager as AccentLightManager).readKnobLighting();
    if (!isLatest()) return false;
    // Has to be decided before `show` replaces the light in the runtime, which the target comes
    // from.
    const isHeld = proSeriesAccentReadbackIssues(model.key(), target, held).length === 0;
    if (runtime.hardware) runtime.hardware.knobLighting = { ...held };
    const shown = proSeriesAdoptAccentReadback(model.key(), runtime.knobLighting, held);
    show(normalizeProSeriesAccentLighting(model.key(), shown));
    ports.saveActiveProfile();
    if (isHeld) logApplied(target);
    return isHeld;
  }

  /** Writes the light and returns what the keyboard then has. */
  async function writeVerifiedKnobLighting(
    target: AccentLightingState,
    manager: MechanicalManager,
  ): Promise<AccentLightingState> {
    // Until the read-back succeeds, the keyboard's state is unknown. If the write or the check
    // throws, null remains, and the next `holdKnobLighting` writes again instead of relying on an
    // outdated copy.
    if (runtime.hardware) runtime.hardware.knobLighting = null;
    const light = manager as AccentLightManager;
    await light.writeKnobLighting(target);
    const read = await readUntilTaken(
      () => light.readKnobLighting(),
      (actual) => proSeriesAccentReadbackIssues(model.key(), target, actual),
      (fields) => `${model.label()} ${model.accentLightLabel()} ${fields.join(", ")} did not verify.`,
    );
    const taken = proSeriesAdoptAccentReadback(model.key(), target, read);
    // The user may have switched keyboards during the awaits. The result then belongs to the old
    // manager and must not be recorded for the new one.
    if (runtime.hardware && runtime.manager === manager) runtime.hardware.knobLighting = { ...taken };
    return taken;
  }

  return {
    renderKnobLighting,
    cancelPendingKnobLightingApply: queue.cancel,
    knobLightingProgress: queue.progress,

    // Compares with the last known state and doesn't read the keyboard first. If that state is
    // missing, as after a failed write, the light is written. Otherwise only the recorded copy is
    // brought in line with the target.
    async holdKnobLighting(target, manager) {
      const { hardware } = runtime;
      const held = hardware?.knobLighting;
      if (!held || proSeriesAccentReadbackIssues(model.key(), target, held).length > 0) {
        await writeVerifiedKnobLighting(target, manager);
      } else hardware.knobLighting = proSeriesAdoptAccentReadback(model.key(), target, held);
    },
  };
}
