/*
 * Checks how a keyboard's layout is found from its names. The first table tests a single name, the
 * second the ranking of sources when they disagree: opened card, exact firmware name, USB names,
 * then all texts together.
 */
import { expect, test } from "vitest";
import { DT61_AL_LAYOUT as AL, OV75_RILO_LAYOUT as OV75, DT61_PL_LAYOUT as PL } from "../../registry";
import { layoutFromDeviceIdentityText, resolveDeviceLayout } from "./layout-detection";

const AL_FIRMWARE = "VO61USQMJDLHEARGB";
const PL_FIRMWARE = "DT61USQMHMHEARGB";

// "either" is a marker passed as the fallback, so it shows which names mean a 61-size board
// without telling which.
test.each([
  ["VO61HE_PL", PL],
  ["dt61he al", AL],
  ["VO61-HE - PL", PL],
  ["DT61USQMHMHEPLRGB", PL],
  ["Orvanta75 HE", OV75],
  ["OV75 HE ARGB", OV75],
  ["VO61HE", "either"],
  ["vo61", "either"],
  ["Gaming Mouse", ""],
  [null, ""],
])("a device named %s", (name, layout) => {
  expect(layoutFromDeviceIdentityText(name, "either")).toBe(layout);
});

// The model on screen only settles a tie between the 61-size boards. It can't override a named
// 75-size board or identify a keyboard that has no names.
test.each([
  ["a nameless 61-size board is the aluminum one", { descriptorParts: ["VO61HE"] }, AL],
  ["unless the other is on screen", { descriptorParts: ["VO61HE"], selectedLayout: PL }, PL],
  ["its firmware names it", { descriptorParts: ["VO61HE"], firmwareInfo: ["", PL_FIRMWARE] }, PL],
  ["either way", { descriptorParts: ["VO61HE"], firmwareInfo: [AL_FIRMWARE], selectedLayout: PL }, AL],
  [
    "the opened card counts more than the firmware",
    { descriptorParts: ["VO61HE"], firmwareInfo: [AL_FIRMWARE], physicalLayout: PL },
    PL,
  ],
  ["a card of the 75-size board says nothing", { descriptorParts: ["VO61HE"], physicalLayout: OV75 }, AL],
  ["both sizes named", { descriptorParts: ["OV75 HE", "VO61HE"], selectedLayout: PL }, PL],
  ["the 75-size board", { descriptorParts: [undefined, "OV75 HE"], selectedLayout: PL }, OV75],
  ["only the firmware's other fields help", { firmwareInfo: ["OV75 HE", "3.22"] }, OV75],
  ["nothing known", { descriptorParts: ["", null], selectedLayout: PL }, ""],
])("layout of an open keyboard: %s", (_case, texts, layout) => {
  expect(resolveDeviceLayout(texts)).toBe(layout);
});
