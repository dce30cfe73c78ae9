import { OV_CORDA_MODELS } from "../../renderer/devices/headset/model";
import { OV_CORDA_MODEL_KEY } from "../../renderer/registry/usb-identities";
import type { Picture } from "./files";
import { CAMERA } from "./keyboards";
import { twoFinishes } from "./two-finishes";

/** Pictures of the headset. It is upright, so the camera is lower. */
export const HEADSET_PICTURES: readonly Picture[] = twoFinishes(OV_CORDA_MODEL_KEY, OV_CORDA_MODELS, {
  turn: -48,
  camera: { ...CAMERA, up: 24 },
  scale: 2600,
});
