/*
 * Builds the markup of the haptics section: cards for the flywheel, the virtual center, the
 * vibration motor and an OLED image. The tables at the top pair option values or control ids with
 * captions, and `hapticsPanel` maps them to controls. Nothing is sent to a mouse from here; the
 * controls only carry ids by which a controller can find them.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { attributes, button, card, element, panel, range, select, toggle } from "./controls";

/**
 * Limits shared by the flywheel and motor sliders: five steps, 0 to 4, starting at 2. Callers
 * spread this object, so a property written after the spread replaces the one from here.
 */
const LEVELS = { min: 0, max: 4, value: 2, format: "percent" } as const;

const MOTOR_MODES = [
  [0, "Off"],
  [1, "Normal"],
  [2, "Strong"],
  [3, "Blast"],
] as const;
/**
 * Positions are one lower than the numbers in `MOTOR_MODES`, since Off has no level: mode 1,
 * Normal, goes with `motorLevels[0]`, and mode 3, Blast, with `motorLevels[2]`.
 */
const MOTOR_LEVELS = [
  [MOUSE_IDS.motorLevels[0], "Normal level"],
  [MOUSE_IDS.motorLevels[1], "Strong level"],
  [MOUSE_IDS.motorLevels[2], "Blast level"],
] as const;
const MOTOR_PULSES = [
  [0, "Off"],
  [1, "Short"],
  [2, "Long"],
] as const;
/**
 * Captions are tied to ids by position, so a new order in `MOUSE_IDS.motorSwitches` has to be
 * followed here, or a switch gets the wrong caption.
 */
const MOTOR_SWITCHES = [
  [MOUSE_IDS.motorSwitches[0], "Power-on feedback"],
  [MOUSE_IDS.motorSwitches[1], "DPI feedback"],
  [MOUSE_IDS.motorSwitches[2], "Low-battery feedback"],
  [MOUSE_IDS.motorSwitches[3], "Rest reminder"],
] as const;

/**
 * The motor levels put `value: 0` after `...LEVELS`, so they start at 0 while the flywheel sliders
 * keep 2. Button captions count from one: index 0 becomes "Button 1".
 */
export function hapticsPanel(): string {
  return panel(
    {
      section: "haptics",
      eyebrow: "Haptics",
      title: "Flywheel and feedback",
      description:
        "Optional blocks appear only after their EEPROM checksum or command probe confirms support.",
    },
    card(
      { title: "Smart flywheel", capability: true },
      toggle({ id: MOUSE_IDS.flywheelState, caption: "Flywheel enabled" }),
      range({ id: MOUSE_IDS.flywheelSpeed, caption: "Initial speed", icon: "speed", ...LEVELS }),
      range({ id: MOUSE_IDS.flywheelInertia, caption: "Inertia time", icon: "rapid", ...LEVELS }),
      range({ id: MOUSE_IDS.flywheelResistance, caption: "Resistance", icon: "press", ...LEVELS }),
    ),
    card(
      { title: "Virtual center", capability: true },
      toggle({ id: MOUSE_IDS.centerState, caption: "Center correction" }),
      range({
        id: MOUSE_IDS.centerLocation,
        caption: "Center location",
        min: 0,
        max: 255,
        value: 100,
        icon: "actuation",
        format: "percent",
      }),
    ),
    card(
      { title: "Vibration motor", capability: true },
      select({ id: MOUSE_IDS.motorMode, caption: "Mode", options: MOTOR_MODES }),
      ...MOTOR_LEVELS.map(([id, caption]) => range({ id, caption, icon: "rapid", ...LEVELS, value: 0 })),
      element(
        "div",
        { class: "field-grid" },
        ...MOUSE_IDS.motorButtons.map((id, index) =>
          select({ id, caption: `Button ${index + 1}`, options: MOTOR_PULSES, layout: "field" }),
        ),
      ),
      ...MOTOR_SWITCHES.map(([id, caption]) => toggle({ id, caption })),
    ),
    card(
      {
        title: "OLED raw image",
        note: "The factory SDK defines transport only, not pixel dimensions. Upload a firmware-ready binary payload without conversion.",
      },
      element(
        "div",
        { class: "button-row" },
        element(
          "label",
          { class: "button file-button" },
          element("span", {}, "Upload .bin"),
          `<input${attributes({
            type: "file",
            id: MOUSE_IDS.oledUpload,
            accept: ".bin,application/octet-stream",
            "data-mouse-requires-device": true,
            disabled: true,
          })} />`,
        ),
        button(MOUSE_IDS.oledDefault, "Restore default"),
      ),
    ),
  );
}
