import { modelCapabilities } from "../../registry";
import type { StudioState } from "../../studio/core/state";

type View = Pick<StudioState, "layoutName" | "layout" | "riloSkin">;

/** Whether the model in use has a 3D model in its finish. */
export function modelHas3dView({ layoutName, layout, riloSkin }: View): boolean {
  const { has3dModel, model3dSkins, launchLocked } = modelCapabilities(layoutName);
  const finishIsDrawn = !model3dSkins || model3dSkins.includes(riloSkin);
  return has3dModel && finishIsDrawn && !launchLocked && layout?.name === layoutName;
}
