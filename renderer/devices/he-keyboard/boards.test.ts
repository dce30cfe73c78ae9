/*
 * Ties the board list to the registry and to both name detectors in layout-detection, so that
 * adding a board in only one of these places fails here.
 */
import { expect, test } from "vitest";
import { familyModels, modelsSharingUsbIdentity } from "../../registry";
import { HE_BOARDS } from "./boards";
import { layoutFromDeviceIdentityText, layoutFromFirmwareIdentityText } from "./layout-detection";

test("every Hall-effect model has a board with its own program and, unless it has a twin, its own name", () => {
  const models = familyModels("he-keyboard");
  // Arrays are compared in order, so the boards must also follow the registry's order.
  expect(HE_BOARDS.map(({ modelKey }) => modelKey)).toEqual(models.map(({ modelKey }) => modelKey));
  for (const { modelKey, program, names } of HE_BOARDS) {
    expect(layoutFromFirmwareIdentityText(program.name)).toBe(modelKey);
    if (modelsSharingUsbIdentity(modelKey).length === 0)
      expect(layoutFromDeviceIdentityText(names.header)).toBe(modelKey);
  }
});
