/*
 * Builds the markup of the lighting section: the mouse's decoration lighting, the DPI indicator
 * and the receiver's lights. `lightingPanel` puts the cards together, `effectDetails` supplies the
 * settings that belong to single effects, and `receiverCards` supplies the cards of the receiver.
 * All of them return HTML strings and keep no state; which parts are visible depends on the gates
 * attached to them.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { card, color, element, gates, number, palette, panel, range, select, toggle } from "./controls";

/**
 * Limits shared by the effect sliders: four steps, 1 to 4, starting at 2. It is spread into each
 * slider, so an override must come after the spread.
 */
const DETAIL = { min: 1, max: 4, value: 2, format: "percent" } as const;

/**
 * Values start at 1 and there is no entry for off, because the indicator is switched by its own
 * toggle, `dpiLightState`.
 */
const INDICATOR_MODES = [
  [1, "Static"],
  [2, "Breathing"],
] as const;
/**
 * The choices that each receiver LED gets. Unlike `INDICATOR_MODES`, off is one of the values
 * here, as the LEDs have no toggle of their own.
 */
const LED_MODES = [
  [0, "Off"],
  [1, "Signal"],
  [2, "Battery"],
  [3, "Polling rate"],
] as const;

/**
 * The decoration "Mode" select is given no options, so they must be filled in later. The effect
 * blocks sit inside the `extended-lighting` wrapper and also carry a light group of their own, so
 * a block can be seen only if neither gate hides it. The indicator's sliders share the range 1 to
 * 10 and differ in their start: speed 3, brightness 5.
 */
export function lightingPanel(): string {
  return panel(
    {
      section: "lighting",
      eyebrow: "Lighting",
      title: "Mouse and DPI indicator",
      description:
        "Lighting effects and DPI-stage colors are stored independently for the active hardware profile.",
    },
    card(
      { title: "Decoration lighting", capability: true },
      toggle({ id: MOUSE_IDS.lightingState, caption: "Lighting enabled" }),
      select({ id: MOUSE_IDS.lightingMode, caption: "Mode" }),
      color({ id: MOUSE_IDS.lightingColor, caption: "Color", lightGroup: "single" }),
      range({
        id: MOUSE_IDS.lightingSpeed,
        caption: "Speed",
        min: 0,
        max: 9,
        value: 3,
        icon: "speed",
        format: "percent",
        feature: "basic-light-speed",
      }),
      range({
        id: MOUSE_IDS.lightingBrightness,
        caption: "Brightness",
        min: 0,
        max: 9,
        value: 3,
        icon: "brightness",
        format: "percent",
        lightGroup: "single",
      }),
      toggle({ id: MOUSE_IDS.lightingMovingOff, caption: "Off while moving", feature: "light-moving-off" }),
      element(
        "div",
        { class: "mouse-effects", ...gates({ feature: "extended-lighting" }) },
        ...effectDetails(),
      ),
    ),
    card(
      { title: "DPI indicator", capability: true },
      toggle({ id: MOUSE_IDS.dpiLightState, caption: "Indicator enabled" }),
      select({
        id: MOUSE_IDS.dpiLightMode,
        caption: "Mode",
        options: INDICATOR_MODES,
        feature: "dpi-light-details",
      }),
      ...(
        [
          ["Speed", MOUSE_IDS.dpiLightSpeed, "speed", 3],
          ["Brightness", MOUSE_IDS.dpiLightBrightness, "brightness", 5],
        ] as const
      ).map(([caption, id, icon, value]) =>
        range({ id, caption, min: 1, max: 10, value, icon, format: "percent", feature: "dpi-light-details" }),
      ),
    ),
    ...receiverCards(),
  );
}

/** Returns one block for each effect. The controller shows the block of the chosen mode. */
function effectDetails(): string[] {
  const speed = (id: string) => range({ id, caption: "Speed", icon: "speed", ...DETAIL });
  // The name given here becomes the block's light group, which is how a block is matched to a
  // mode. Renaming one means renaming it wherever the groups are chosen.
  const block = (lightGroup: string, ...children: string[]) =>
    element("div", { class: "mouse-effect", ...gates({ lightGroup }) }, ...children);
  // Each effect has its own control ids, even for a setting as common as speed, so values of one
  // effect don't overwrite those of another in the page. Flow brightness sets `value: 4` after
  // `...DETAIL` and thus starts at the maximum; placed before the spread, it would fall back to 2.
  return [
    block(
      "flow",
      speed(MOUSE_IDS.flowSpeed),
      range({
        id: MOUSE_IDS.flowBrightness,
        caption: "Brightness",
        icon: "brightness",
        ...DETAIL,
        value: 4,
      }),
      toggle({ id: MOUSE_IDS.flowDirection, caption: "Reverse direction" }),
    ),
    block(
      "breathing",
      speed(MOUSE_IDS.breathingSpeed),
      range({ id: MOUSE_IDS.breathingCycleSpeed, caption: "Color change", icon: "color", ...DETAIL }),
      number({ id: MOUSE_IDS.breathingColorCount, caption: "Colors in rotation", min: 1, max: 7 }),
      palette("Breathing color", MOUSE_IDS.breathingColors),
    ),
    block("neon", speed(MOUSE_IDS.neonSpeed)),
    block("mixed", palette("Mixed color", MOUSE_IDS.mixedColors)),
    block("flash", speed(MOUSE_IDS.blinkSpeed), palette("Flash color", MOUSE_IDS.blinkColors)),
    block("scroll", speed(MOUSE_IDS.scrollSpeed)),
    block("wave", speed(MOUSE_IDS.waveSpeed)),
  ];
}

function receiverCards(): string[] {
  // The full range of one byte. It has no `value`, so the start of these controls is left to the
  // helpers.
  const byte = { min: 0, max: 255 } as const;
  return [
    card(
      { title: "4K receiver RGB", capability: true },
      number({ id: MOUSE_IDS.receiverMode, caption: "Mode", ...byte }),
      ...MOUSE_IDS.receiverColors.map((id, index) => color({ id, caption: `Color ${index + 1}` })),
    ),
    card(
      { title: "Receiver light bar", capability: true },
      number({ id: MOUSE_IDS.lightBarMode, caption: "Mode", ...byte }),
      color({ id: MOUSE_IDS.lightBarColor, caption: "Color" }),
      range({ id: MOUSE_IDS.lightBarSpeed, caption: "Speed", icon: "speed", format: "percent", ...byte }),
      range({
        id: MOUSE_IDS.lightBarBrightness,
        caption: "Brightness",
        icon: "brightness",
        format: "percent",
        ...byte,
      }),
      range({ id: MOUSE_IDS.lightBarTime, caption: "Timeout", icon: "sleep", ...byte }),
    ),
    card(
      { title: "Receiver status LEDs", capability: true },
      ...MOUSE_IDS.receiverLeds.map((id, index) =>
        select({ id, caption: `LED ${index + 1}`, options: LED_MODES }),
      ),
    ),
  ];
}
