/*
 * Checks what the mouse workspace shows after a change of model, and which marks outside it a
 * section change may touch. Both tests start from `connectedMouse`, drive the controller, and
 * compare snapshots taken by a local function that reads the page afresh at each call.
 */
import { expect, test } from "vitest";
import { connectedMouse } from "../test/connected-mouse";

test("another model has its own names, texts and lists", async () => {
  const { controller, workspace } = await connectedMouse("SELKA", "dpi");
  const description = workspace.querySelector<HTMLElement>(
    '[data-mouse-panel="dpi"] .panel-head > p:last-child',
  );
  const wideTiles = () =>
    [...workspace.querySelectorAll(".tormak-stat-grid > .is-wide")].map(
      (tile) => tile.firstElementChild?.textContent,
    );
  // A hidden description counts as empty. Otherwise only its first 11 characters are compared,
  // which is just the word "Independent" for the second model.
  const shown = () => ({
    name: workspace.ariaLabel,
    eyebrow: workspace.querySelector("[data-mouse-product-name]")?.textContent,
    description: description?.hidden ? "" : description?.textContent?.slice(0, 11),
    slots: workspace.querySelectorAll("#tormakMouseHardwareProfile option").length,
    modes: workspace.querySelectorAll("#tormakMouseLightingMode option").length,
    section: [...workspace.querySelectorAll<HTMLElement>("[data-mouse-panel]")].find(({ hidden }) => !hidden)
      ?.dataset.mousePanel,
    badge: workspace.querySelector("#tormakMouseConnectionLabel")?.textContent,
    wideTiles: wideTiles(),
  });
  expect(shown()).toEqual({
    name: "OV SELKA workspace",
    eyebrow: "SELKA",
    description: "",
    slots: 1,
    modes: 7,
    section: "dpi",
    badge: "Mouse connected",
    wideTiles: [],
  });

  // The section falls back to the overview here, although the first model was on "dpi".
  await controller.selectModel("TORMAK_V2");
  expect(shown()).toEqual({
    name: "OV TORMAK V2 workspace",
    eyebrow: "TORMAK V2",
    description: "Independent",
    slots: 2,
    modes: 11,
    section: "overview",
    badge: "Mouse not connected",
    // The only tile while no mouse is connected.
    wideTiles: ["Hardware slot"],
  });
});

test("another device's page keeps its section", async () => {
  const { controller, state } = await connectedMouse("PB318", "overview");
  const item = document.body.appendChild(document.createElement("button"));
  item.dataset.railItem = "dpi";
  document.body.dataset.activeTab = "trigger";
  const marks = () => [item.className, document.body.dataset.activeTab, state.deviceLibrary.previewFeature];
  const before = marks();
  // The mouse page isn't visible yet, so `setSection` stores the section but returns before it
  // marks the rail or reports the change.
  controller.setSection("dpi");
  expect(marks()).toEqual(before);
  // Opening the page applies the section that was stored above.
  await controller.open({ modelKey: "PB318", skin: "" });
  expect(marks()).toEqual(["is-active", "dpi", "dpi"]);
});
