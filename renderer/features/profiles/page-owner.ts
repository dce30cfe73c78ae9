import { familyForModel, PERIPHERAL_KEYBOARD, peripheralTypeForModel } from "../../registry";
import type { PageFunctions } from "../../studio/core/page";
import type { StudioState } from "../../studio/core/state";

interface Owner {
  readonly state: Pick<StudioState, "connected" | "deviceLibrary" | "firmwareUpdate" | "layoutName">;
  readonly page: Pick<PageFunctions, "firmware" | "mouse" | "readIn">;
}

export function showsKeyboard({ deviceLibrary }: Pick<StudioState, "deviceLibrary">): boolean {
  return peripheralTypeForModel(deviceLibrary.profileModelKey) === PERIPHERAL_KEYBOARD;
}

/** The model whose profiles are in use: that of the device on the page. A keyboard's follow the layout on screen. */
export function profileModelKey(state: Pick<StudioState, "deviceLibrary" | "layoutName">): string {
  return (showsKeyboard(state) ? "" : state.deviceLibrary.profileModelKey) || state.layoutName;
}

/** True while the page holds settings that belong to no profile, or not to this one: nothing may be saved then. */
export function settingsAreMixed(owner: Owner): boolean {
  return (
    owner.page.readIn.settingsAreMixed() ||
    showsAnotherMouse(owner) ||
    (showsKeyboard(owner.state) && awaitsItsProfile(owner))
  );
}

/** A mouse is chosen before its page opens, and until then the profiles are those of the mouse before. */
function showsAnotherMouse({ state, page }: Owner): boolean {
  const { profileModelKey } = state.deviceLibrary;
  return familyForModel(profileModelKey) === "tormak-mouse" && page.mouse?.modelKey() !== profileModelKey;
}

/** After a firmware update the keyboard has factory settings, which no profile may get. */
export function awaitsItsProfile({
  state,
  page,
}: Pick<Owner, "state"> & { page: Pick<PageFunctions, "firmware"> }): boolean {
  const { session } = state.firmwareUpdate;
  if (!state.connected || state.layoutName !== session?.selectedLayout) return false;
  // Its own settings are back by the time when its controller mode is set up.
  if (session.stage === "controller" || session.stage === "controller-error") return false;
  return page.firmware?.firmwareStageNeedsApp(session.stage) ?? false;
}
