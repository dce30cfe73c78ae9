import { expect, test, vi } from "vitest";
import type { PageFunctions } from "../core/page";
import { testStudio } from "../core/test-studio";
import { wireMechanicalKeyboard } from "./mechanical-keyboard";
import { profileModelPorts } from "./profiles";

const ports = (parts: object = {}) => {
  const page = { log: vi.fn(), layoutDisplayName: () => "OVR87", ...parts } as unknown as PageFunctions;
  return testStudio({ page });
};

test("profiles find their device's driver as soon as it exists, and follow the device on the page", () => {
  const parts: Record<string, object> = {};
  const studio = ports(parts);
  const { profileDriverForModel, profileModelKey } = profileModelPorts(studio);
  expect(profileDriverForModel("SELKA")).toBeNull();
  // Its controller comes later, and nobody may take it for a Hall-effect keyboard until then.
  expect(profileDriverForModel("OVR87")?.neutral()).toEqual({ needsDeviceSeed: true });
  const driver = {};
  Object.assign(studio.page, { mouse: { profileDriver: driver }, mechanical: { profileDriver: {} } });
  expect(profileDriverForModel("SELKA")).toBe(driver);
  expect(profileDriverForModel("VE75VIRADU")).toBeNull();

  studio.state.deviceLibrary.profileModelKey = "OVR87";
  expect(profileModelKey()).toBe("VE75VIRADU");
  studio.state.deviceLibrary.profileModelKey = "SELKA";
  expect(profileModelKey()).toBe("SELKA");
});

test("a mechanical keyboard's page sees the view on screen and changes the person's choice", () => {
  const studio = ports({ effectiveKeyboardView: () => "2d" });
  const { state } = wireMechanicalKeyboard(studio);
  expect([state.keyboardView, studio.state.keyboardView]).toEqual(["2d", "3d"]);
  state.keyboardView = "2d";
  state.layoutName = "OVR87";
  expect([studio.state.keyboardView, studio.state.layoutName]).toEqual(["2d", "OVR87"]);
  expect(() => Object.assign(state, { manager: null })).toThrow();
});

test("an action that fails is told, and its control can be used again", async () => {
  const studio = ports();
  const { runAction } = wireMechanicalKeyboard(studio).ports;
  const control = { disabled: false };
  const failing = runAction(control, () => Promise.reject(new Error("no answer")));
  expect(control.disabled).toBe(true);
  expect(await failing).toBe(false);
  expect(control.disabled).toBe(false);
  expect(studio.page.log).toHaveBeenCalledWith("OVR87 action failed", "no answer");
  expect(await runAction(null, () => "done")).toBe("done");
});
