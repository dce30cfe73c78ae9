import type { StudioState } from "../../core/state";
import { modelCapabilities } from "../../registry";

type View = Pick<StudioState, "layoutName" | "layout" | "riloSkin">;

/** Returns whether there is a 3D model of the keyboard in its current finish. */
export function modelHas3dView({ layoutName, layout, riloSkin }: View): boolean {
  const { has3dModel, model3dSkins, launchLocked } = modelCapabilities(layoutName);
  const finishIsDrawn = !model3dSkins || model3dSkins.includes(riloSkin);
  return has3dModel && finishIsDrawn && !launchLocked && layout?.name === layoutName;
}
