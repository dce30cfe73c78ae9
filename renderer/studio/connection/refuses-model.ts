import { peripheralModel } from "../../registry";
import type { PageFunctions } from "../core/page";

/** True when this version can't drive the model; the person was told. */
export function refusesModel(page: PageFunctions, modelKey: string): boolean {
  const reason = peripheralModel(modelKey)?.connectionUnavailable;
  if (!reason) return false;
  page.gate.setGateState("error", reason);
  page.core.log("Connection unavailable", reason);
  return true;
}
