/*
 * Checks which driver belongs to a model and which model's profiles are in use, first without
 * device parts on the page and then with them.
 */
import { expect, test } from "vitest";
import { testStudio } from "../../core/test/studio";
import { profileDriverForModel } from "./drivers";
import { profileModelKey } from "./page-owner";

test("profiles find their device's driver as soon as it exists, and follow the device on the page", () => {
  const { state, page } = testStudio({ page: {} });
  expect(profileDriverForModel(page, "SELKA")?.neutral()).toEqual({ needsDeviceSeed: true });
  // Empty objects are enough, because the drivers are compared by identity.
  const profileDriver = {};
  const mouse = { profileDriver, modelKey: () => "SELKA" };
  Object.assign(page, { mouse, mechanical: { profileDriver: {} } });
  expect(profileDriverForModel(page, "SELKA")).toBe(profileDriver);
  expect(profileDriverForModel(page, "PB318")).not.toBe(profileDriver);
  expect(profileDriverForModel(page, "VE75VIRADU")).toBeNull();

  // For a keyboard, the library's key isn't returned itself. The result is the layout name the
  // studio started with. The mouse below keeps its own key.
  state.deviceLibrary.profileModelKey = "OVR87";
  expect(profileModelKey(state)).toBe("VE75VIRADU");
  state.deviceLibrary.profileModelKey = "SELKA";
  expect(profileModelKey(state)).toBe("SELKA");
});
