/*
 * Checks the mouse workspace in the built page: the ids in `MOUSE_IDS` exist, inputs and selects
 * have a name, and gated groups carry the expected title. The page is parsed once, and the tests
 * only read it.
 */
import html from "virtual:studio-page";
import { expect, test } from "vitest";
import { MOUSE_IDS } from "../../features/mouse/control-ids";

/**
 * Scripts don't run in a document made by `DOMParser`, so the tests see the markup before any
 * controller changes it.
 */
const page = new DOMParser().parseFromString(html, "text/html");
const workspace = page.getElementById("tormakMouseWorkspace") as HTMLElement;

/**
 * Flattens nested objects and arrays to their strings: `{ a: "x", b: ["y", "z"] }` gives `["x",
 * "y", "z"]`.
 */
function idsOf(value: unknown): string[] {
  return typeof value === "string" ? [value] : Object.values(value as object).flatMap(idsOf);
}

test("every id that the controller looks up is in the workspace", () => {
  expect(idsOf(MOUSE_IDS).filter((id) => !workspace.querySelector(`#${id}`))).toEqual([]);
});

test("every control has a name", () => {
  const controls = [...workspace.querySelectorAll<HTMLInputElement>("input, select")];
  // Without this check the test would pass if the selector found nothing.
  expect(controls).not.toHaveLength(0);
  const nameless = controls.filter(
    (control) => !control.ariaLabel && !control.labels?.[0]?.querySelector("span")?.textContent?.trim(),
  );
  expect(nameless.map((control) => control.id)).toEqual([]);
});

// If the mouse lacks a control, the controller hides the nearest group around it.
test.each([
  [MOUSE_IDS.lightingMode, "Decoration lighting"],
  [MOUSE_IDS.dpiLightMode, "DPI indicator"],
  [MOUSE_IDS.receiverMode, "4K receiver RGB"],
  [MOUSE_IDS.lightBarMode, "Receiver light bar"],
  [MOUSE_IDS.receiverLeds[0], "Receiver status LEDs"],
  [MOUSE_IDS.leftHallClick.point, "Left Hall click"],
  [MOUSE_IDS.rightHallClick.point, "Right Hall click"],
  [MOUSE_IDS.flywheelState, "Smart flywheel"],
  [MOUSE_IDS.centerState, "Virtual center"],
  [MOUSE_IDS.motorMode, "Vibration motor"],
  [MOUSE_IDS.hardwareProfile, "Hardware slot"],
  [MOUSE_IDS.debounceRelease, "Release debounce"],
  [MOUSE_IDS.lod, "Lift-off distance"],
  [MOUSE_IDS.angleOffset, "Angle offset"],
])("the group of %s is called %s", (id, title) => {
  // `closest` begins with the control itself and goes outwards. The first `h3` or `span` inside
  // the group is its title, so a card is known by its heading and a lone control by its caption.
  const group = page.getElementById(id)?.closest("[data-mouse-capability]");
  expect(group?.querySelector("h3, span")?.textContent?.trim()).toBe(title);
});
