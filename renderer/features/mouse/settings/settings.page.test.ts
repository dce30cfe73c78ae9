/*
 * Tests the settings page through its controls, against a simulated mouse. openSettings connects
 * the mouse and returns helpers that find a control, change it as a user would, and wait for the
 * status line or the busy badge. The tests then compare the controls with the status line or the
 * mouse's memory. Writes finish some time after the event that starts them, so a test has to wait
 * with saved, idle or a poll before it checks the result.
 */
import { expect, test } from "vitest";
import { pause } from "../../../devices/hid/pause";
import { connectedMouse } from "../test/connected-mouse";

type Control = HTMLInputElement | HTMLSelectElement;
type Values = Record<string, string | number | boolean>;

async function openSettings(modelKey: string, section = "overview") {
  const opened = await connectedMouse(modelKey, section);
  const { workspace, status } = opened;
  // The cast hides a missing element: querySelector then returns null, and the first use of the
  // result throws.
  const byId = <Kind extends HTMLElement = HTMLInputElement>(id: string) =>
    workspace.querySelector(`#tormakMouse${id}`) as Kind;
  const value = (id: string) => {
    const control = byId<Control>(id);
    return control.type === "checkbox" ? (control as HTMLInputElement).checked : control.value;
  };
  // Matches the end of the status line, whatever setting it names. A message left by an earlier
  // write matches too, so tests that make several changes wait for idle first.
  const saved = () => expect.poll(status).toMatch(/saved and read back$/);
  return {
    ...opened,
    byId,
    value,
    saved,
    idle: () => expect.poll(() => byId("ConnectionBadge").classList.contains("is-busy")).toBe(false),
    set(id: string, wanted: Values[string]) {
      const control = byId<Control>(id);
      // The ID is on both sides so that a failure names the control that was disabled.
      expect([id, control.disabled]).toEqual([id, false]);
      if (typeof wanted === "boolean") (control as HTMLInputElement).checked = wanted;
      else control.value = String(wanted);
      // A select without the wanted option, or a slider whose range excludes the value, would hold
      // something else now. This stops the test before a wrong value is sent.
      expect(String(value(id))).toBe(String(wanted));
      // Setting a value from code fires no events, so both that a user's change would cause are
      // sent by hand. bindSettings listens for change.
      control.dispatchEvent(new Event("input", { bubbles: true }));
      control.dispatchEvent(new Event("change", { bubbles: true }));
    },
  };
}

test.each<[string, Values]>([
  [
    "PB318",
    {
      HardwareProfile: 2,
      DebouncePress: 12,
      DebounceRelease: 3,
      Lod: 4,
      MotionSync: true,
      AngleSnapping: true,
      RippleControl: true,
    },
  ],
  [
    "TORMAK_V2",
    {
      HardwareProfile: 1,
      DebounceRelease: 200,
      Lod: 2,
      MotionSync: false,
      AngleSnapping: true,
      RippleControl: true,
      LightingColor: "#12ab34",
      LightingBrightness: 2,
      LightingMode: 3,
      BreathingSpeed: 3,
      BreathingCycleSpeed: 4,
      BreathingColorCount: 5,
      BreathingColor2: "#0a0b0c",
      FlowBrightness: 1,
      FlowDirection: true,
      MixedColor7: "#445566",
      BlinkColor1: "#ffee00",
      WaveSpeed: 4,
      DpiLightState: false,
      LightingState: false,
    },
  ],
  [
    "SELKA",
    {
      DebouncePress: 40,
      MotionSync: false,
      AngleSnapping: true,
      RippleControl: true,
      SleepTime: 7,
      DeepSleep: 33,
    },
  ],
])("%s keeps every setting", async (modelKey, settings) => {
  const { controller, set, value, saved, idle } = await openSettings(modelKey);
  for (const [id, wanted] of Object.entries(settings)) {
    set(id, wanted);
    // One change at a time: the next control could still be disabled while the mouse is busy, and
    // set would fail on it.
    await idle();
    await saved();
  }
  // The values are compared after hydrate instead of right after each change, when the controls
  // would still hold what the test typed.
  expect(await controller.profileDriver.hydrate()).toBe(true);
  const kept = Object.keys(settings).map((id) => [id, String(value(id))]);
  // Both sides become strings, since checkboxes give booleans, and other controls give strings
  // even for numbers.
  expect(Object.fromEntries(kept)).toEqual(
    Object.fromEntries(Object.entries(settings).map(([id, wanted]) => [id, String(wanted)])),
  );
});

/**
 * In page order, because the lists are compared in order. SELKA takes slice(1), which leaves out
 * Lod.
 */
const SENSOR = ["Lod", "MotionSync", "AngleSnapping", "RippleControl"];

// PB318 has no lighting section, so its lighting row repeats the overview's controls.
test.each([
  [
    "PB318",
    {
      overview: ["HardwareProfile", "FactoryReset"],
      buttons: ["DebouncePress", "DebounceRelease"],
      dpi: SENSOR,
      polling: [],
      lighting: ["HardwareProfile", "FactoryReset"],
    },
  ],
  [
    "TORMAK_V2",
    {
      overview: ["HardwareProfile", "Password0", "Password1", "Password2", "Password3", "SavePassword"],
      buttons: ["DebounceRelease"],
      dpi: SENSOR,
      polling: [],
      lighting: ["LightingState", "LightingMode", "LightingColor", "LightingBrightness", "DpiLightState"],
    },
  ],
  [
    "SELKA",
    {
      overview: [],
      buttons: ["DebouncePress"],
      dpi: SENSOR.slice(1),
      polling: ["SleepTime", "DeepSleep"],
      lighting: [],
    },
  ],
])("%s only shows its own settings; a missing section is the overview", async (modelKey, expected) => {
  const { controller, workspace, byId } = await openSettings(modelKey);
  const shown = (section: string) => {
    controller.setSection(section);
    // Controls without an ID aren't listed, and those in the action editor are left out. A control
    // inside a label counts as shown if the label is visible, even if the input itself isn't.
    return [...workspace.querySelectorAll<HTMLElement>("[data-mouse-requires-device][id]")]
      .filter((control) => !byId("ActionEditor").contains(control))
      .filter((control) => (control.closest("label") ?? control).checkVisibility())
      .map(({ id }) => id.replace("tormakMouse", ""));
  };
  expect(Object.fromEntries(Object.keys(expected).map((section) => [section, shown(section)]))).toEqual(
    expected,
  );
});

test.each([
  ["PB318", "1K, 2K, 4K, 8K", "4K"],
  ["TORMAK_V2", "125 Hz, 250 Hz, 500 Hz, 1K", "250 Hz"],
  ["SELKA", "125 Hz, 250 Hz, 500 Hz, 1K", "125 Hz"],
])("%s offers the polling rates %s, and gets %s", async (modelKey, rates, wanted) => {
  const { controller, byId, saved } = await openSettings(modelKey, "polling");
  // The panel updates its buttons in place, so these same elements can be checked again after
  // hydrate.
  const buttons = [...byId("PollRates").querySelectorAll("button")].filter(({ hidden }) => !hidden);
  expect(buttons.map(({ textContent }) => textContent).join(", ")).toBe(rates);
  buttons.find(({ textContent }) => textContent === wanted)?.click();
  await saved();
  await controller.profileDriver.hydrate();
  // Comparing the whole list also proves that no second rate is still marked as active.
  expect(
    buttons.filter(({ ariaPressed }) => ariaPressed === "true").map((button) => button.textContent),
  ).toEqual([wanted]);
});

test("if the mouse refuses a setting, its control shows the real value, even with the focus", async () => {
  const { mouse, set, byId, status, idle } = await openSettings("PB318", "dpi");
  byId("MotionSync").focus();
  // The simulated mouse now ignores writes, so the new value can't be confirmed and the checkbox
  // has to go back to false.
  mouse.fail("ignore-write", { times: 20 });
  set("MotionSync", true);
  // A control keeps the focus during its own write.
  expect([byId("MotionSync").disabled, byId("AngleSnapping").disabled]).toEqual([false, true]);
  await idle();
  expect(status()).toMatch(/Setting was not kept\.$/);
  expect([byId("MotionSync").checked, document.activeElement?.id]).toEqual([false, "tormakMouseMotionSync"]);
});

test("an access code is only sent exactly as typed", async () => {
  const { mouse, byId, set, saved } = await openSettings("TORMAK_V2");
  const code = () => (mouse.memory() as { short: Record<number, number[]> }).short[1];
  const before = code();
  // 300 doesn't fit in a byte, so the click below must leave the stored code as it was. The 0 in
  // the third place is valid and must be sent as a digit of its own, not treated as empty.
  for (const [place, byte] of [7, 300, 0, 9].entries()) set(`Password${place}`, byte);
  byId("SavePassword").click();
  expect(code()).toEqual(before);
  set("Password1", 30);
  byId("SavePassword").click();
  await saved();
  expect(code()).toEqual([7, 30, 0, 9]);
});

test("a factory reset asks first", async () => {
  const { byId, set, value, saved, status } = await openSettings("PB318");
  set("DebouncePress", 30);
  await saved();
  const reset = byId("FactoryReset");
  reset.click();
  expect(reset.textContent).toBe("Reset the mouse and this profile?");
  // A detail of 2 marks the second click of a double click, which must not count as the answer.
  // The blur then takes the question back, and the unchanged status line shows that no reset has
  // begun.
  reset.dispatchEvent(new MouseEvent("click", { detail: 2 }));
  reset.dispatchEvent(new FocusEvent("blur"));
  expect([reset.textContent, status()]).toEqual(["Factory reset", "Press debounce · saved and read back"]);
  // Two separate clicks: the first asks again, and the second confirms. Press debounce then goes
  // from 30 back to 8.
  reset.click();
  reset.click();
  await expect.poll(status).toBe("Factory reset · saved and read back");
  expect(value("DebouncePress")).toBe("8");
});

test("a factory reset that doesn't reach the mouse is repeated", async () => {
  const { byId, set, value, saved, mouse, status } = await openSettings("PB318");
  set("DebouncePress", 30);
  await saved();
  // The request gets lost on its way, yet the same two clicks must still end in a finished reset
  // with the value 8.
  mouse.fail("lose-request");
  byId("FactoryReset").click();
  byId("FactoryReset").click();
  await expect.poll(status).toBe("Factory reset · saved and read back");
  expect(value("DebouncePress")).toBe("8");
});

test("a factory reset doesn't reach another mouse that the user connects instead", async () => {
  const { bench, controller, byId, set, value, saved, idle, mouse } = await openSettings("PB318");
  set("DebouncePress", 30);
  await saved();
  // Taken before the reset, while press debounce is 30. The second mouse gets this memory, so both
  // start out alike and any write that reaches the second one shows up as a difference.
  const memory = mouse.memory();
  byId("FactoryReset").click();
  byId("FactoryReset").click();
  // The first mouse goes away some time after the confirmation, not in the same moment.
  await pause(700);
  mouse.unplug();
  const other = await bench.plug("PB318", { granted: true });
  other.firmware.restore(memory as never);
  expect(await controller.connect({ request: false })).toBe(true);
  await idle();
  expect(value("DebouncePress")).toBe("30");
  expect(other.memory()).toEqual(memory);
});
