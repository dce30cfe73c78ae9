import { familyForModel, isMechanicalFamily, OV_CORDA_MODEL_KEY } from "../../registry";
import type { ProfileDriver } from "../../studio/core/controllers";
import type { PageFunctions } from "../../studio/core/page";
import type { ProfileData } from "../../studio/core/state/profiles";

const placeholder = () => ({ needsDeviceSeed: true }) as ProfileData;

/** For models whose controller hasn't been needed yet. What the page shows is never theirs. */
const EMPTY_PROFILES: ProfileDriver = Object.freeze({
  snapshot: placeholder,
  neutral: placeholder,
  apply: () => false,
  sync: async () => false,
  hydrate: async () => false,
});

/** Null for Hall-effect keyboards, whose settings the profiles handle themselves. */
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
