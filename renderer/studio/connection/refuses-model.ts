import type { PageFunctions } from "../../core/page";
import { peripheralModel } from "../../registry";

/** Returns true if this version can't connect the model, after showing the user why. */
export function refusesModel(page: PageFunctions, modelKey: string): boolean {
  const reason = peripheralModel(modelKey)?.connectionUnavailable;
  if (!reason) return false;
  page.gate.setGateState("error", reason);
  page.core.log("Connection unavailable", reason);
  return true;
}
