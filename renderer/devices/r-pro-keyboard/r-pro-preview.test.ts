/*
 * Checks that the in-memory keyboard keeps its own copies of what is written, and that its limits
 * differ by model.
 */
import { expect, test } from "vitest";
import { layoutOf } from "../test/keyboards";
import { decodeRProMacros } from "./r-pro-macros";
import { createRProPreview } from "./r-pro-preview";

test("keeps what is written, even if the caller changes its record afterwards", async () => {
  const layout = await layoutOf("OV87RPRO");
  const preview = createRProPreview(layout);
  const [key] = await preview.readKeyMap(2);
  if (!key) throw new Error("There is no key.");
  expect(key).toEqual({ index: 0, type: 16, code1: 0, code2: 1, code3: 0 });
  key.code2 = 41;
  // The record that was read is a copy, so changing it has no effect until it is written.
  expect((await preview.readKeyMap(2))[0]?.code2).toBe(1);
  await preview.writeKey(key, 2);
  key.code2 = 5;
  expect((await preview.readKeyMap(2))[0]?.code2).toBe(41);
  // This layout leaves out index 1, so the write has no key to change.
  await expect(preview.writeKeyColors([{ index: 1, r: 0, g: 0, b: 0 }])).rejects.toThrow("no key 1");
  const light = await preview.readLighting();
  await preview.writeLighting({ ...light, mode: 9 });
  expect(await preview.readLighting()).toEqual({ ...light, mode: 9 });
  await preview.updateSettings?.({ macMode: true });
  // Settings that weren't passed keep their values.
  expect(await preview.getKeyboardConfig()).toMatchObject({ macMode: true, winLock: false, knobMaxSpeed: 4 });
});

test.each([
  ["VO61RPRO", 3072, 120, false],
  ["OV87RPRO", 2048, 160, true],
  ["OV100RPRO", 2048, 180, false],
])("%s: %i bytes of macros, brightness up to %i", async (modelKey, bytes, brightness, logo) => {
  const preview = createRProPreview(await layoutOf(modelKey));
  const config = await preview.getKeyboardConfig();
  expect(config).toMatchObject({ lightMaxBrightness: brightness });
  // Boards without a logo light lack the property altogether, rather than having it set to false.
  expect("showKnobLight" in config).toBe(logo);
  expect([preview.macroMemoryBytes, (await preview.readMacroData()).length]).toEqual([bytes, bytes]);
  expect(decodeRProMacros(await preview.readMacroData())).toHaveLength(16);
  // Modifiers are bits in code1: usage 0xe1 gives 1 << 1 = 2, and code2 stays 0.
  const shift = (await preview.readKeyMap()).find(({ code1 }) => code1 === 2);
  expect(shift).toMatchObject({ type: 16, code2: 0 });
});
