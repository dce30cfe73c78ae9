import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import { familyForModel, PERIPHERAL_KEYBOARD, peripheralTypeForModel } from "../../registry";

interface Owner {
  readonly state: Pick<StudioState, "connected" | "deviceLibrary" | "firmwareUpdate" | "layoutName">;
  readonly page: Pick<PageFunctions, "firmware" | "mouse" | "readIn">;
}

export function showsKeyboard({ deviceLibrary }: Pick<StudioState, "deviceLibrary">): boolean {
  return peripheralTypeForModel(deviceLibrary.profileModelKey) === PERIPHERAL_KEYBOARD;
}

/** Returns the model whose profiles are in use. For keyboards, that is the layout on screen. */
export function profileModelKey(state: Pick<StudioState, "deviceLibrary" | "layoutName">): string {
  return (showsKeyboard(state) ? "" : state.deviceLibrary.profileModelKey) || state.layoutName;
}

/** Returns true while the page mixes settings of the device and the profile. Don't save a profile then. */
export function settingsAreMixed(owner: Owner): boolean {
  return (
    owner.page.readIn.settingsAreMixed() ||
    showsAnotherMouse(owner) ||
    (showsKeyboard(owner.state) && awaitsItsProfile(owner))
  );
}

/** Returns true after another mouse was chosen and before its page has opened. */
function showsAnotherMouse({ state, page }: Owner): boolean {
  const { profileModelKey } = state.deviceLibrary;
  return familyForModel(profileModelKey) === "tormak-mouse" && page.mouse?.modelKey() !== profileModelKey;
}

/** Returns true if the keyboard still has the factory settings of a firmware update. Don't save them in a profile. */
export function awaitsItsProfile({
  state,
  page,
}: Pick<Owner, "state"> & { page: Pick<PageFunctions, "firmware"> }): boolean {
  const { session } = state.firmwareUpdate;
  if (!state.connected || state.layoutName !== session?.selectedLayout) return false;
  // Its own settings are restored before its controller mode is set up.
  if (session.stage === "controller" || session.stage === "controller-error") return false;
  return page.firmware?.firmwareStageNeedsApp(session.stage) ?? false;
}
