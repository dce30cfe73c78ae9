import { PB318_VIEWER_CONFIG } from "../../../renderer/devices/mouse/pb318-viewer-config";
import { SELKA_VIEWER_CONFIG } from "../../../renderer/devices/mouse/selka-viewer-config";
import { TORMAK_V2_VIEWER_CONFIG } from "../../../renderer/devices/mouse/tormak-v2-viewer-config";
import type { ModelFile } from "../files";
import type { MouseFinish } from "./finishes";
import { GARROW_PRO } from "./garrow-pro";
import { mouseModel } from "./mouse";
import { mouseNames } from "./names";
import { SELKA } from "./selka";
import { TORMAK_V2 } from "./tormak-v2";

export const MOUSE_MODELS: readonly ModelFile[] = [
  [TORMAK_V2_VIEWER_CONFIG, mouseModel(TORMAK_V2)] as const,
  [PB318_VIEWER_CONFIG, mouseModel(GARROW_PRO)] as const,
  [SELKA_VIEWER_CONFIG, mouseModel(SELKA)] as const,
].flatMap(([config, build]) =>
  Object.entries(config.models).map(([finish, { url }]) => ({
    path: url.replace("./", ""),
    names: [mouseNames(config)],
    build: () => build(finish as MouseFinish),
  })),
);
