/*
 * Describes one model file per headset finish; the geometry is made once, when the first file is
 * built, and each file adds its own surfaces.
 */
import { OV_CORDA_CONTROLS, OV_CORDA_MODELS } from "../../../renderer/devices/headset/model";
import type { ModelFile } from "../files";
import type { Part } from "../gltf";
import { madeApart } from "../sculpt/apart";
import { type HeadsetFinish, headsetSurfaces } from "./headset";

const CONTROLS = Object.values(OV_CORDA_CONTROLS).flatMap(({ meshPrefixes }) => meshPrefixes);

/** Parts of the headset. Both finishes share them. */
let parts: Promise<Part[]> | undefined;

export const HEADSET_MODELS: readonly ModelFile[] = Object.entries(OV_CORDA_MODELS).map(
  ([finish, { url }]) => ({
    path: url.replace("./", ""),
    names: [{ single: CONTROLS }],
    build: async () => {
      // The promise is stored before it is awaited, so builds that overlap share one run instead
      // of each starting their own.
      parts ??= madeApart({
        module: new URL("./headset.ts", import.meta.url).href,
        maker: "headsetParts",
      });
      return { surfaces: headsetSurfaces(finish as HeadsetFinish), parts: await parts };
    },
  }),
);
