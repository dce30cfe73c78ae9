/*
 * Connects the mouse's own lighting, the DPI indicator and the receiver's lights with their
 * controls. A change to the mouse's lighting goes to `parts.changeLighting` as a patch with just
 * the changed field, nested under `extended` for the details of effects. The other lights are
 * `Setting` entries, written through the session with all controls of their group. Each render
 * first chooses between the basic and the extended controls, then fills them, and calls
 * `renderLighting` at the end.
 */
import type { ExtendedLighting, MouseLighting } from "../../../../devices/mouse/mouse-settings";
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { element } from "../../elements";
import { LIGHTING_LEVEL_FIELDS } from "../../lighting-preview";
import { bindSettings, controlValue, type Setting, setting } from "../setting";

/**
 * Shown at a place for which the settings hold no color.
 */
const BLACK = "#000000";

/** Controls that each change one lighting setting. */
const LIGHTING_FIELDS = [
  [MOUSE_IDS.lightingState, "state"],
  [MOUSE_IDS.lightingMode, "mode"],
  [MOUSE_IDS.lightingColor, "color"],
  [MOUSE_IDS.lightingSpeed, "speed"],
  [MOUSE_IDS.lightingBrightness, "brightness"],
  [MOUSE_IDS.lightingMovingOff, "movingOff"],
] as const satisfies readonly (readonly [id: string, field: keyof MouseLighting])[];

/**
 * The flow direction is kept apart from the levels because it falls back to false when it is
 * filled, not to 0.
 */
const EFFECT_FIELDS = [...LIGHTING_LEVEL_FIELDS, [MOUSE_IDS.flowDirection, "flowDirection"]] as const;

/** Colors of an effect, which are written together. */
const EFFECT_COLORS = [
  [MOUSE_IDS.breathingColors, "breathingColors"],
  [MOUSE_IDS.mixedColors, "mixedColors"],
  [MOUSE_IDS.blinkColors, "blinkColors"],
] as const satisfies readonly (readonly [ids: readonly string[], field: keyof ExtendedLighting])[];

const { receiverColors, receiverLeds } = MOUSE_IDS;

const OTHER_LIGHTS: readonly Setting[] = [
  setting({
    label: "DPI indicator",
    controls: [
      [MOUSE_IDS.dpiLightState, ({ dpiLighting }) => dpiLighting.state],
      [MOUSE_IDS.dpiLightMode, ({ dpiLighting }) => dpiLighting.mode],
      [MOUSE_IDS.dpiLightSpeed, ({ dpiLighting }) => dpiLighting.speed],
      [MOUSE_IDS.dpiLightBrightness, ({ dpiLighting }) => dpiLighting.brightness],
    ],
    offered: ({ dpiLighting }) => dpiLighting.supported,
    write: (session, [state, mode, speed, brightness]) =>
      session.setDpiLighting({ state, mode, speed, brightness }),
    // Stores the same four fields that `write` sends, so both lists must change together.
    keep: ({ dpiLighting }, [state, mode, speed, brightness]) =>
      Object.assign(dpiLighting, { state, mode, speed, brightness }),
  }),
  setting({
    label: "4K receiver lighting",
    controls: [
      [MOUSE_IDS.receiverMode, ({ dongle }) => dongle.fourK.mode],
      [receiverColors[0], ({ dongle }) => dongle.fourK.colors[0] ?? BLACK],
      [receiverColors[1], ({ dongle }) => dongle.fourK.colors[1] ?? BLACK],
      [receiverColors[2], ({ dongle }) => dongle.fourK.colors[2] ?? BLACK],
    ],
    offered: ({ dongle }) => dongle.fourK.supported,
    // The three colors are gathered in the order of their controls, so changing one sends all
    // three.
    write: (session, [mode, ...colors]) => session.setDongle4kLighting({ mode, colors }),
  }),
  setting({
    label: "Receiver light bar",
    controls: [
      [MOUSE_IDS.lightBarMode, ({ dongle }) => dongle.bar.mode],
      [MOUSE_IDS.lightBarColor, ({ dongle }) => dongle.bar.color],
      [MOUSE_IDS.lightBarSpeed, ({ dongle }) => dongle.bar.speed],
      [MOUSE_IDS.lightBarBrightness, ({ dongle }) => dongle.bar.brightness],
      [MOUSE_IDS.lightBarTime, ({ dongle }) => dongle.bar.time],
    ],
    offered: ({ dongle }) => dongle.bar.supported,
    write: (session, [mode, color, speed, brightness, time]) =>
      session.setDongleBarLighting({ mode, color, speed, brightness, time }),
  }),
  ...receiverLeds.map((id, index) =>
    setting({
      label: `Receiver LED ${index + 1}`,
      controls: [[id, ({ dongle }) => dongle.threeLed.modes[index] ?? 0]],
      offered: ({ dongle }) => dongle.threeLed.supported,
      // The label counts from 1 but the session from 0: "Receiver LED 3" writes to index 2.
      write: (session, [mode]) => session.setDongleLedMode(index, mode),
    }),
  ),
];

export function bindPanel(context: MouseContext): () => void {
  const { state, parts } = context;
  const renderOtherLights = bindSettings(context, OTHER_LIGHTS);
  const brightness = element(MOUSE_IDS.lightingBrightness, HTMLInputElement);
  // Skips an id that isn't on the page.
  const onChange = (id: string, change: () => unknown) =>
    document.getElementById(id)?.addEventListener("change", change);

  for (const [id, field] of LIGHTING_FIELDS) {
    // The value is read when the event fires. A new speed of 3, for example, is passed on as `{
    // speed: 3 }`.
    onChange(id, () => parts.changeLighting({ [field]: controlValue(id) }));
  }
  for (const [id, field] of EFFECT_FIELDS) {
    onChange(id, () => parts.changeLighting({ extended: { [field]: controlValue(id) } }));
  }
  for (const [ids, field] of EFFECT_COLORS) {
    // The colors of an effect are sent as a full list, including those whose swatches are hidden.
    const change = () => parts.changeLighting({ extended: { [field]: ids.map(controlValue) } });
    for (const id of ids) onChange(id, change);
  }

  return () => {
    const { lighting, optional } = state.settings;
    // Only an explicit true counts. If the mouse doesn't report the flag, the basic controls are
    // shown.
    const hasDetails = optional.extendedLighting === true;
    // Without details, each read below finds nothing and takes its fallback.
    const details = lighting.extended ?? {};
    parts.setSupported(MOUSE_IDS.lightingMode, lighting.supported);
    parts.setFeature("basic-light-speed", !hasDetails);
    parts.setFeature("light-moving-off", !hasDetails);
    parts.setFeature("extended-lighting", hasDetails);
    parts.setFeature("dpi-light-details", optional.dpiLightMode !== false);

    // A slider cuts its value to the maximum in force, so the maximum is set before the fill.
    // After a change from extended to basic lighting, a brightness of 7 would otherwise be cut to
    // 4.
    if (brightness) brightness.max = hasDetails ? "4" : "9";
    // The type of the value picks the property: a boolean sets `checked`, anything else sets
    // `value`.
    const show = (id: string, value: string | number | boolean) =>
      parts.setControl(id, value, typeof value === "boolean" ? "checked" : "value");
    for (const [id, field] of LIGHTING_FIELDS) show(id, lighting[field]);
    for (const [id, field] of LIGHTING_LEVEL_FIELDS) show(id, details[field] ?? 0);
    show(MOUSE_IDS.flowDirection, details.flowDirection ?? false);
    for (const [ids, field] of EFFECT_COLORS) {
      // Only the breathing effect can use fewer colors than it has swatches. With a count of 2,
      // places 0 and 1 stay visible and the later ones are hidden.
      const used = field === "breathingColors" ? (details.breathingColorCount ?? ids.length) : ids.length;
      for (const [place, id] of ids.entries()) {
        // Hidden swatches are filled too, since the next change sends their colors as well.
        show(id, details[field]?.[place] ?? BLACK);
        const swatch = document.getElementById(id);
        if (swatch) swatch.hidden = place >= used;
      }
    }
    renderOtherLights();
    parts.renderLighting();
  };
}
