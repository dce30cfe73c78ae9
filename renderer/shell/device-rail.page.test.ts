/*
 * Draws the rail into a minimal page and checks which sections appear, in which order, and which
 * one is active. The test calls `render` after each change, because the rail doesn't watch the
 * state.
 */
import { beforeEach, expect, test } from "vitest";
import { createStudioState, type StudioState } from "../core/state";
import { createDeviceRail, type DeviceRail } from "./device-rail";

let state: StudioState;
let rail: DeviceRail;
let railUtility: HTMLElement;

beforeEach(() => {
  // The link has no `data-rail-item`, so redrawing must leave it in place.
  document.body.innerHTML = `<nav></nav><div><a class="rail-button"></a></div>`;
  const deviceRailNav = document.querySelector("nav");
  railUtility = document.querySelector("div") as HTMLElement;
  state = createStudioState();
  rail = createDeviceRail({ state, dom: { deviceRailNav, railUtility } });
});

const shown = () =>
  [...document.querySelectorAll<HTMLElement>("nav > *")].map((button) => button.dataset.railItem);
const active = () => document.querySelector<HTMLElement>(".is-active")?.dataset.railItem;

test("the rail shows the connected keyboard's sections, or those of the mouse chosen in the library", () => {
  state.activeTab = "socd";
  state.deviceLibrary.modelKey = "SELKA";
  rail.render();
  // Drawing twice must not double the buttons.
  rail.render();
  expect(shown()).toEqual(["trigger", "keymap", "lighting", "socd", "performance", "gamepad", "typing"]);
  expect(active()).toBe("socd");
  expect(rail.button("performance")?.querySelector(".rail-status-badge")).not.toBeNull();

  state.deviceLibrary.family = "tormak-mouse";
  state.deviceLibrary.previewFeature = "dpi";
  rail.render();
  expect(shown()).toEqual(["overview", "buttons", "dpi", "polling"]);
  expect(active()).toBe("dpi");
  expect(rail.button("gamepad")).toBeNull();
  // Only the link is left, so no section button of the keyboard stayed behind.
  expect(railUtility.children).toHaveLength(1);
});
