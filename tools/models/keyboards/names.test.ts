/*
 * Builds one real model and checks that `modelFaults` accepts it and reports deliberate damage.
 * The model is built once, and each case passes on a changed list of its parts.
 */
import { expect, test } from "vitest";
import { MODEL_CONFIGS, modelConfigForSkin } from "../../../renderer/keyboard-3d/models/model-configs";
import { modelFaults } from "../check";
import { gltfFile, type Part } from "../gltf";
import { HE61_MODELS } from "./he61";
import { keyboardNames } from "./names";

const config = MODEL_CONFIGS.DT61USQMHMHEARGB;
if (!config) throw new Error("The keyboard of this test has no configuration.");
const names = keyboardNames(modelConfigForSkin(config, "dusmere"), "dusmere");
const sound = await HE61_MODELS["vo61he-al/vo61he-al-optimized.glb"]();

/**
 * Changes only the children of the keycap group and copies that part, so the shared model stays
 * intact for the other cases.
 */
const withCaps = (change: (caps: readonly Part[]) => readonly Part[]) =>
  sound.parts.map((part) =>
    part.name === config.keycapGroupName ? { ...part, parts: change(part.parts ?? []) } : part,
  );

// A missing cap gives a single fault, because the count is compared before any positions. The slid
// cap keeps the count right, so the pairing runs. Other keys may then be reported as well, hence
// `arrayContaining`.
test.each([
  ["as it is", sound.parts, []],
  ["without a cap", withCaps((caps) => caps.slice(1)), ["60 keycaps for 61 keys"]],
  [
    "with a cap in the wrong row",
    withCaps(([first, ...rest]) => [
      { ...first, name: "Slid", at: [first?.at?.[0] ?? 0, 16.5, -19] },
      ...rest,
    ]),
    expect.arrayContaining(["Escape gets another key's cap"]),
  ],
  [
    "without its case",
    sound.parts.filter((part) => part.name !== "Case_Aluminium"),
    ['no node is called "Case_Aluminium"'],
  ],
])("a keyboard is compared with its configuration: %s", async (_case, parts, faults) => {
  expect(await modelFaults(await gltfFile({ ...sound, parts }), [names])).toEqual(faults);
});
