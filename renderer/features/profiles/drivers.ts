import type { ProfileDriver } from "../../core/controllers";
import type { PageFunctions } from "../../core/page";
import type { ProfileData } from "../../core/state/profiles";
import { familyForModel, isMechanicalFamily, OV_CORDA_MODEL_KEY } from "../../registry";

const placeholder = () => ({ needsDeviceSeed: true }) as ProfileData;

/** The driver of models that no screens show, so that there is no device to write to. */
const EMPTY_PROFILES: ProfileDriver = Object.freeze({
  snapshot: placeholder,
  neutral: placeholder,
  apply: () => false,
  sync: async () => true,
  hydrate: async () => false,
});

/** Returns the driver of the model's family, or null for Hall-effect keyboards, which need none. */
export function profileDriverForModel(
  page: Pick<PageFunctions, "headset" | "mechanical" | "mouse">,
  modelKey: string,
): ProfileDriver | null {
  const family = familyForModel(modelKey);
  if (isMechanicalFamily(family)) return page.mechanical?.profileDriver ?? EMPTY_PROFILES;
  if (modelKey === OV_CORDA_MODEL_KEY) return page.headset?.profileDriver ?? EMPTY_PROFILES;
  if (family !== "tormak-mouse") return null;
  return page.mouse?.modelKey() === modelKey ? page.mouse.profileDriver : EMPTY_PROFILES;
}
