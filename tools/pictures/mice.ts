import { PB318_SPEC } from "../../renderer/devices/mouse/pb318";
import { SELKA_SPEC } from "../../renderer/devices/mouse/selka";
import { TORMAK_V2_SPEC } from "../../renderer/devices/mouse/tormak-v2";
import type { Picture } from "./files";
import { CAMERA } from "./keyboards";
import { twoFinishes } from "./two-finishes";

/** Pictures of the mice, all from the thumb side and with the same scale. */
export const MOUSE_PICTURES: readonly Picture[] = [TORMAK_V2_SPEC, PB318_SPEC, SELKA_SPEC].flatMap(
  ({ modelKey, viewer }) =>
    twoFinishes(modelKey, viewer.models, {
      turn: 48,
      // Its feet would be bright lines below the shell.
      hidden: ["FEET"],
      camera: CAMERA,
      scale: 5000,
    }),
);
