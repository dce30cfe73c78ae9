/*
 * Shows the backlight from the runtime in the panel's controls, and converts between the hex
 * colors of pickers and HSV bytes. Creating the panel sets up the effect buttons once and returns
 * a function that has to run after each change to the light. Choices of an effect or direction go
 * out through the two actions.
 */
import { type HsvBytes, hsvBytesToRgb, rgbToHsvBytes } from "../../devices/hsv-bytes";
import type { LightingEffect } from "../../devices/lighting-effect";
import { colorFromHex, hexFromColor } from "../../he-workspace/keys/colors";
import { showSegments } from "../../ui/segments";
import type { MechanicalContext } from "./context";
import { createEffectButtons, type EffectGroup } from "./effect-buttons";
import { isLit, showsRainbow } from "./lighting-edits";
import type { MechanicalModel } from "./model";

const DIRECTIONS = { horizontal: ["Left", "Right"], vertical: ["Up", "Down"] };

/** Pause after which a color counts as chosen. Color pickers report every step of the pointer. */
export const COLOR_REST_MS = 180;

export interface LightingPanelActions {
  chooseEffect(mode: number): void;
  chooseDirection(direction: number): void;
}

/** Returns a function that shows the backlight in its panel. */
export function createLightingPanel(
  { dom, model, runtime, ports }: MechanicalContext,
  { chooseEffect, chooseDirection }: LightingPanelActions,
): () => void {
  const effects = createEffectButtons(dom.mechanicalLightModes, ({ mode }) => chooseEffect(mode));
  let shownAxis = "";

  // The row is hidden only if none of the board's effects has a direction. For an effect without
  // one, the row stays with disabled Left and Right buttons.
  function showDirection(directionAxis: LightingEffect["directionAxis"], usable: boolean): void {
    const group = dom.mechanicalDirectionGroup;
    const row = group.closest<HTMLElement>(".direction-row");
    if (row) row.hidden = model.effects().every((effect) => !effect.directionAxis);
    const axis = directionAxis ?? "horizontal";
    // Removes the old buttons when the axis changes, so that Left and Right don't remain for an
    // effect that moves up and down.
    if (axis !== shownAxis) group.replaceChildren();
    shownAxis = axis;
    showSegments(group, DIRECTIONS[axis], runtime.lighting.direction, chooseDirection);
    for (const button of group.querySelectorAll("button")) button.disabled = !usable;
  }

  return () => {
    // Read on each call, because edits put a new lighting object into the runtime.
    const { lighting, lightingColorValue } = runtime;
    const effect = model.effect(lighting.mode);
    const lit = isLit(model, lighting);
    const rainbow = showsRainbow(model, lighting);

    dom.mechanicalLightModes.closest(".panel")?.classList.toggle("is-lighting-off", !lit);
    dom.mechanicalLightingPower.checked = lit;
    dom.mechanicalRainbow.checked = rainbow;
    dom.mechanicalRainbow.disabled = !lit;
    effects.show(effectGroups(model), lighting.mode, lit);

    const { mechanicalBrightness: brightness, mechanicalSpeed: speed, mechanicalColor: color } = dom;
    // The limits come before the values, because a range input cuts its value to its maximum. With
    // a maximum of 4 left from another board, 60 would become 4.
    brightness.max = String(model.brightest());
    speed.max = String(model.speedSteps());
    ports.ranges.setRangeValue(brightness, lighting.brightness);
    ports.ranges.setRangeValue(speed, lighting.speed);
    // Depends on the effect and not on whether the light is lit. An R Series board dimmed to 0
    // counts as off, and this slider can still brighten it.
    brightness.disabled = !effect.brightness;
    speed.disabled = !effect.speed;
    // Uses the color's value before dimming. On boards that dim by color, a value of 200 may be
    // stored as 50, and the picker would turn dark.
    showColor(color, { ...lighting, value: lightingColorValue });
    color.disabled = !(lit && effect.color && !rainbow);
    showDirection(effect.directionAxis, lit && effect.directionAxis !== undefined);
  };
}

/** Returns the effects in the groups of the keyboard's own menu, if it has any. */
function effectGroups(model: MechanicalModel): EffectGroup[] {
  // Mode 0 is the switched-off light, which has its own switch.
  const effects = model.effects().filter(({ mode }) => mode !== 0);
  const groups = model.firmware().backlight.groups(model.key());
  if (groups.length === 0) return [{ label: "", effects }];
  // An effect whose tone matches no group gets no button.
  return groups.map(({ id, label }) => ({ label, effects: effects.filter(({ tone }) => tone === id) }));
}

/**
 * Shows a color in its picker. Keyboards store colors less precisely, so the user's exact choice stays if it is the
 * same for them.
 */
export function showColor(input: HTMLInputElement, color: HsvBytes): void {
  const shown = pickedColor(input);
  // Compares HSV bytes, not hex text, since several hex colors can round to the same bytes.
  const same = (["hue", "saturation", "value"] as const).every((part) => shown[part] === color[part]);
  if (!same) input.value = hsvHex(color);
}

export function pickedColor(input: HTMLInputElement): HsvBytes {
  const { r, g, b } = colorFromHex(input.value);
  return rgbToHsvBytes(r, g, b);
}

export function hsvHex(color: HsvBytes): string {
  return hexFromColor(rgb(color));
}

export function rgb(color: HsvBytes): { r: number; g: number; b: number } {
  const [r, g, b] = hsvBytesToRgb(color);
  return { r, g, b };
}
