/*
 * Checks that the width and height of each showcase picture on disk are exactly twice the card's
 * size, so a new FEATURE_PICTURE_SIZE fails here until the pictures are taken again.
 */
import { join } from "node:path";
import sharp from "sharp";
import { expect, it } from "vitest";
import {
  FEATURE_PICTURE_SIZE,
  type FeaturePicture,
  featurePicture,
} from "../../../renderer/markup/feature-cards";
import { SCREENS } from "./screens";

it.each(Object.keys(SCREENS) as FeaturePicture[])("%s is sharp on fine displays", async (name) => {
  const file = join(import.meta.dirname, "../../../renderer/public", featurePicture(name));
  const { width, height } = await sharp(file).metadata();
  expect([width, height]).toEqual([2 * FEATURE_PICTURE_SIZE.width, 2 * FEATURE_PICTURE_SIZE.height]);
});
