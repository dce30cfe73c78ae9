import { OV_CORDA_CONTROLS, OV_CORDA_MODELS } from "../../../renderer/devices/headset/ov-corda-model";
import type { ModelFile } from "../files";
import { type HeadsetFinish, ovCorda } from "./ov-corda";

const CONTROLS = Object.values(OV_CORDA_CONTROLS).flatMap(({ meshPrefixes }) => meshPrefixes);

export const HEADSET_MODELS: readonly ModelFile[] = Object.entries(OV_CORDA_MODELS).map(
  ([finish, { url }]) => ({
    path: url.replace("./", ""),
    names: [{ single: CONTROLS }],
    build: () => ovCorda(finish as HeadsetFinish),
  }),
);
