import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import { PERIPHERAL_KEYBOARD, type PeripheralType, peripheralTypeForModel } from "../../registry";

interface Owner {
  readonly state: Pick<StudioState, "connected" | "deviceLibrary" | "firmwareUpdate" | "layoutName">;
  readonly page: Pick<PageFunctions, "firmware" | "readIn">;
}

/** Returns which device's screens show the model. */
export function screensOf(modelKey: string): PeripheralType {
  return peripheralTypeForModel(modelKey) || PERIPHERAL_KEYBOARD;
}

export function showsKeyboard({ deviceLibrary }: Pick<StudioState, "deviceLibrary">): boolean {
  return peripheralTypeForModel(deviceLibrary.profileModelKey) === PERIPHERAL_KEYBOARD;
}

/** Returns the model whose profiles are in use. For keyboards, that is the layout on screen. */
export function profileModelKey(state: Pick<StudioState, "deviceLibrary" | "layoutName">): string {
  return (showsKeyboard(state) ? "" : state.deviceLibrary.profileModelKey) || state.layoutName;
}

/**
 * Returns true while the device on the page is being opened or updated. Its screens then don't hold the settings of a
 * profile that could be exported, copied or replaced.
 */
export function settingsAreMixed(owner: Owner): boolean {
  const { state, page } = owner;
  const screens = screensOf(profileModelKey(state));
  return page.readIn.settingsAreMixed(screens) || (showsKeyboard(state) && awaitsItsProfile(owner));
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
