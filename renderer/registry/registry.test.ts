/*
 * Checks the real registry through its public index, without fixtures, so adding or changing a
 * product can require new expected values here. The first tests compare the tables with each other
 * and with known USB ids, and the later ones cover the fallbacks, copies and empty results of the
 * lookups.
 */
import { expect, test } from "vitest";
import {
  catalogModelKeyForModel,
  deviceRequestFilters,
  FAMILIES,
  familyRailItems,
  familyWorkspace,
  MODELS,
  modelDeviceFilters,
  modelMinimumFirmware,
  modelSdk,
  modelSkins,
  peripheralByType,
  peripheralModel,
  peripheralModels,
} from ".";

test("every model matches its family and has a known finish, product and device filter", () => {
  const keys = MODELS.map((model) => model.modelKey);
  // Lookups by key go through a `Map`, where a second model with the same key would replace the
  // first.
  expect(new Set(keys).size).toBe(keys.length);
  for (const model of MODELS) {
    expect(model.peripheralType, model.modelKey).toBe(FAMILIES[model.family].peripheralType);
    // A keyboard without skins gets "" as its default finish, which fails here.
    expect(model.skins.map(([id]) => id)).toContain(model.defaultSkin);
    // A hardware variant must point to a model that exists, as the factory-firmware VO61 Pro does
    // to the other VO61 Pro.
    expect(keys).toContain(catalogModelKeyForModel(model.modelKey));
    expect(modelDeviceFilters(model.modelKey), model.modelKey).not.toEqual([]);
    if (model.peripheralType === "keyboard") expect(model.layoutFile).toContain(`/${model.modelKey}.json`);
  }
  const ids = MODELS.flatMap(({ modelKey }) => modelDeviceFilters(modelKey)).map((f) => JSON.stringify(f));
  // Keeps each repeat after the first occurrence. A filter that three models use appears twice
  // here, so the next line counts distinct values.
  const shared = ids.filter((id, position) => ids.indexOf(id) !== position);
  expect(new Set(shared).size, "only the Hall-effect filter and the R-Pro receiver are shared").toBe(2);
});

test("the device chooser of each class lists only its own devices", () => {
  // A `Set` keeps insertion order, so the expected vendor ids below follow the order of `MODELS`.
  const vendors = (type: string) => [...new Set(deviceRequestFilters(type).map((filter) => filter.vendorId))];
  expect(vendors("mouse")).toEqual([0x3554, 0x258a, 0x30fa, 0x1d57]);
  expect(vendors("headset")).toEqual([0x291d]);
  const keyboards = deviceRequestFilters();
  expect(keyboards.filter((filter) => filter.vendorId === 0x2e3c)).toEqual([
    { vendorId: 0x2e3c, usagePage: 0xff1b, usage: 0x91 },
  ]);
  // Only `undefined` selects the default keyboard type; an empty string matches no model.
  expect(deviceRequestFilters("")).toEqual([]);
  expect(peripheralModels("")).toEqual([]);
});

// The number is the count of device filters. OV87RPRO has two because the receiver's filter joins
// its own, while VE75VIRADU has no SDK record and takes its family's.
test.each([
  ["VE75VIRADU", "./assets/hid-manager.min.js", 1],
  ["OV75PROV2", "./devices/pro-keyboard/pro-series-sdk", 1],
  ["VO61PRO", "./devices/pro-keyboard/vo61-via-sdk", 1],
  ["VO61RPRO", "./devices/r-pro-keyboard/r-pro-sdk", 1],
  ["OV87RPRO", "./devices/r-pro-keyboard/r-pro-sdk", 2],
  ["OVR100", "./devices/mechanical-keyboard/r-series-sdk", 3],
])("%s uses %s", (modelKey, module, filters) => {
  expect(modelSdk(modelKey)?.module).toBe(module);
  expect(modelDeviceFilters(modelKey)).toHaveLength(filters);
});

test("the rail hides sections that the model doesn't support, but none if the model is unknown", () => {
  const sections = (family: string, modelKey?: string) =>
    familyRailItems(family, modelKey).map(({ id }) => id);
  const he = ["trigger", "keymap", "lighting", "socd", "performance", "gamepad", "typing"];
  expect(sections("he-keyboard", "VE75VIRADU")).toEqual(he);
  // The sections come from the family and the flags from the model, and nothing requires the two
  // to belong together. OVR61 is used here because it has no gamepad support.
  expect(sections("he-keyboard", "OVR61")).toEqual(he.filter((id) => id !== "gamepad"));
  expect(sections("tormak-mouse", "SELKA")).toEqual(["overview", "buttons", "dpi", "polling"]);
  expect(sections("tormak-mouse")).toContain("haptics");
  expect(sections("no such family")).toEqual([]);
});

test("changing the result of a lookup doesn't change the registry", () => {
  // These three lines alter nested values, which a shallow copy of the outer array or object would
  // still share with the registry.
  Object.assign(modelDeviceFilters("VE75VIRADU")[0] ?? {}, { vendorId: 1 });
  Object.assign(familyRailItems("headset")[0]?.icon ?? {}, { glyph: "grid" });
  modelSkins().VE75VIRADU?.pop();
  expect(modelDeviceFilters("VE75VIRADU")[0]?.vendorId).toBe(0x2e3c);
  expect(familyRailItems("headset")[0]?.icon.glyph).toBe("sound");
  expect(modelSkins().VE75VIRADU).toEqual(peripheralModel("VE75VIRADU")?.skins);
});

test("lookups of unknown names return an empty result instead of failing", () => {
  // "constructor" is a property that plain objects inherit, so a lookup by simple indexing would
  // find something.
  expect(modelSdk("constructor")).toBeNull();
  expect(familyWorkspace("constructor")).toBe("preview");
  expect(catalogModelKeyForModel(null)).toBe("");
  // This model is known but states no minimum, so the missing value must become 0 and not `NaN`.
  expect(modelMinimumFirmware("VE75VIRADU")).toBe(0);
  expect(peripheralByType("toaster")).toBeNull();
});
