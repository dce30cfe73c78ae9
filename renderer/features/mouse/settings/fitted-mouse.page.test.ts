/*
 * Changes one control per case and checks which session call follows, under which label and with
 * which arguments. Before each case, a mouse with every capability is set up on a new test page,
 * and its panels are filled once. The session is a proxy that records calls in `asked`, and
 * `mutate` is a stub that runs the write at once, so no device takes part. The expected arguments
 * mix the changed control with what its neighbors were filled with.
 */
import { beforeEach, expect, test } from "vitest";
import type { MouseSession } from "../../../devices/mouse/mouse-session";
import { openTestPage } from "../../../studio/test/page";
import { wireMouse } from "../../../studio/wiring/peripherals";
import type { MouseContext, MouseParts } from "../context";
import { MOUSE_PRODUCTS } from "../products";
import { createMouseControls } from "../screen/controls";
import { createMouseState } from "../state";
import { createSettingsPanels } from "./panels";

/** The calls that the session received, after the label of the write. */
let asked: unknown[] = [];

/**
 * `connected` reads as true. Any other name gives a function that adds its name and arguments to
 * the list, so `setDebounce("wheel", 40)` adds three entries.
 */
const session = new Proxy({} as MouseSession, {
  get: (_, name) => (name === "connected" ? true : (...values: unknown[]) => asked.push(name, ...values)),
});

/** No current mouse has these features, so this one has them all. */
beforeEach(() => {
  const { spec, ...product } = MOUSE_PRODUCTS.PB318;
  // Each property reads as true, so checks for `=== true` and for `!== false` both pass.
  const everything = new Proxy({}, { get: () => true });
  const fitted = { ...product, spec: { ...spec, capabilities: everything } };
  const state = createMouseState(fitted);
  const { settings } = state;
  settings.optional = everything;
  const { fourK, bar, threeLed } = settings.dongle;
  const { left, right } = settings.buttons.trigger;
  // The trigger points and the receiver lights check these flags in the settings, not the
  // capabilities.
  for (const part of [fourK, bar, threeLed, left, right]) part.supported = true;
  const context: MouseContext = {
    ...wireMouse(openTestPage()),
    state,
    product: () => fitted,
    session: () => session,
    ready: () => true,
    parts: {} as MouseParts,
  };
  // Both factories run while `parts` is still empty and keep a reference to it, so it must be
  // filled in place, not replaced. The stubs come last, so they win over a method of the same
  // name.
  Object.assign(context.parts, createMouseControls(context), createSettingsPanels(context), {
    renderLighting() {},
    async mutate(label: string, task: () => unknown) {
      asked = [label];
      await task();
    },
  });
  // Writes of grouped settings also read the controls that a case leaves alone, so these need
  // their values first.
  context.parts.renderSettingsPanels();
});

/**
 * What the untouched controls of a group send. A case spreads one of these objects and overrides
 * the changed field.
 */
const FLYWHEEL = { state: false, maxSpeed: 2, maxSpeedTime: 2, reduceSpeed: 2 };
const MOTOR = { mode: 0, levels: [0, 0, 0], buttons: [0, 0, 0, 0, 0, 0], switches: 0 };
const LIGHT_BAR = { mode: 0, color: "#000000", speed: 0, brightness: 0, time: 0 };

test.each<[id: string, value: number | boolean | string, label: string, ...call: unknown[]]>([
  ["LeftTriggerPoint", 7, "left trigger point", "setButtonTrigger", "left", 7],
  ["RightRapidTrigger", true, "right rapid trigger", "setButtonFastTrigger", "right", true, 1],
  ["RightWaveform", 3, "right tactile feedback", "setButtonTactile", "right", false, 3],
  ["LeftOperation", true, "Left click mode", "setButtonOperation", "left", true],
  ["DebounceWheel", 40, "Wheel debounce", "setDebounce", "wheel", 40],
  ["AngleOffset", -12, "Angle tune", "setAngleTune", -12, false],
  ["Fps20k", true, "20K sensor FPS", "setSensorSetting", "fps20k", 1],
  ["PerformanceTime", 90, "Performance duration", "setSensorSetting", "performanceTime", 90],
  ["PerformanceState", true, "Maximum performance", "setSensorSetting", "performanceState", 1],
  ["SensorMode", 1, "Sensor mode", "setSensorSetting", "sensorMode", 1],
  ["LongDistance", true, "Long-distance mode", "setLongDistance", true],
  ["FlywheelInertia", 4, "Flywheel", "setFlywheel", { ...FLYWHEEL, maxSpeedTime: 4 }],
  ["CenterLocation", 9, "Virtual center", "setVirtualCenter", { state: false, location: 9 }],
  ["MotorDpi", true, "Motor feedback", "setMotor", { ...MOTOR, switches: 2 }],
  ["MotorButton2", 1, "Motor feedback", "setMotor", { ...MOTOR, buttons: [0, 1, 0, 0, 0, 0] }],
  ["MotorBlast", 3, "Motor feedback", "setMotor", { ...MOTOR, levels: [0, 0, 3] }],
  ["LightBarTime", 30, "Receiver light bar", "setDongleBarLighting", { ...LIGHT_BAR, time: 30 }],
  ["ReceiverLed3", 2, "Receiver LED 3", "setDongleLedMode", 2, 2],
])("%s at %s", (id, value, ...expected) => {
  const control = document.getElementById(`tormakMouse${id}`) as HTMLInputElement;
  // A hidden ancestor would mean that the panel doesn't offer this setting.
  expect(control.closest("[data-mouse-capability][hidden], [data-mouse-feature][hidden]")).toBeNull();
  if (typeof value === "boolean") control.checked = value;
  else control.value = String(value);
  control.dispatchEvent(new Event("change", { bubbles: true }));
  expect(asked).toEqual(expected);
});
