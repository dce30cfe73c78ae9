/*
 * Checks that the keyboards offered in 3D have usable configs, and that a finish with its own
 * model file is merged into its keyboard's config. The merge is tested on a keyboard whose white
 * finish has its own file and whose black finish has none.
 */
import { expect, test } from "vitest";
import { modelSkins, models3d } from "../../registry/lookups";
import type { KeyboardModelConfig } from "./model-config";
import { MODEL_CONFIGS, modelConfigForLayout, modelConfigForSkin, normalizeSkinId } from "./model-configs";
import { createVo61ProModelConfigs } from "./vo61-pro";

const config = (layoutName: string) => MODEL_CONFIGS[layoutName] as KeyboardModelConfig;

test("every keyboard offered in 3D has a config with its finishes, each with a model file", () => {
  for (const modelKey of models3d("keyboard")) {
    const found = modelConfigForLayout({ product: modelKey });
    expect(found?.layoutName, modelKey).toBe(modelKey);
    for (const [skin] of modelSkins("keyboard")[modelKey] ?? []) {
      const { modelUrl, keycapGroupName } = modelConfigForSkin(found as KeyboardModelConfig, skin);
      // An unknown finish would be normalized to the default, so getting the same name back proves
      // that the config has it.
      expect([normalizeSkinId(skin, found), modelUrl, keycapGroupName], `${modelKey} ${skin}`).toEqual([
        skin,
        expect.stringMatching(/\.glb$/),
        expect.any(String),
      ]);
    }
  }
});

test("a finish with its own model replaces all names, but only some fields of the light", () => {
  const black = config("OV87RPRO");
  const white = modelConfigForSkin(black, "white");
  expect(white.modelUrl).toBe("./assets/models/r-pro/r87-pro-white.glb");
  expect(white.rgb).toEqual({ ...black.rgb, clipObjectName: `${black.rgb?.clipObjectName}001` });
  expect(white.accentLight).toEqual({
    ...black.accentLight,
    objectName: `${black.accentLight?.objectName}001`,
  });
  // This model has no pink finish, so black is used. Black has no model of its own, and the same
  // object comes back, not a copy.
  expect(modelConfigForSkin(black, "pink")).toBe(black);
});

test("the light of the 61-size PRO needs a style", () => {
  expect(() => createVo61ProModelConfigs()).toThrow("VO61 Pro viewer config requires an RGB visual profile.");
});
