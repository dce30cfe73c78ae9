import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import { awaitsItsProfile } from "../../features/profiles/page-owner";
import { PERIPHERAL_KEYBOARD, peripheralTypeForModel } from "../../registry";
import type { Studio } from "../core/page";

/** One keyboard's connection, from its first moment on. */
export interface Session {
  readonly device: HIDDevice;
  /** Null until it is made. A manager may serve several sessions. */
  manager: KeyboardManager | null;
  /** The keyboard was open and counted as connected. */
  opened: boolean;
}

/** The keyboard left while it was being connected. What its leaving calls for has been done by then. */
class KeyboardLeft extends Error {
  override name = "KeyboardLeft";
}

export function sessionIsOpen({ state, page }: Studio, { device, manager }: Session): boolean {
  return state.manager === manager && manager?.hidDevice === device && page.core.hasDevice();
}

/** Waits, and goes on only with the keyboard of this session: its cable may be pulled at any moment. */
export type WhileOpen = <Result>(pending: Result | Promise<Result>) => Promise<Result>;

export function whileOpen(studio: Studio, session: Session): WhileOpen {
  return async (pending) => {
    const result = await pending;
    if (!sessionIsOpen(studio, session)) throw new KeyboardLeft();
    return result;
  };
}

/** The person may just have gone to another page: the keyboard's takes its place, and isn't refused over it. */
export async function showKeyboardPage({ page }: Studio, stillOpen: WhileOpen): Promise<void> {
  await stillOpen(page.navigation.familySwitchSettled());
  await page.workspaces.showStudioWorkspace();
}

/** What the page knew about a keyboard that is no longer connected. */
export function forgetKeyboard(studio: Studio): void {
  const { state, page } = studio;
  const isMixed = (page.readIn.settingsAreMixed() || awaitsItsProfile(studio)) && !state.profileBusy;
  page.readIn.forgetReadSettings();
  state.connected = false;
  state.deviceData = null;
  state.deviceInfo = null;
  state.deviceInfoLayout = "";
  state.firmwareProtocolIdentity = null;
  state.connectedPhysicalLayout = "";
  // What was read so far stands among the profile's own settings, and the next save would keep it.
  if (isMixed) void showSavedSettings(studio);
}

/** After a failed attempt. A manager that a later attempt has made is left alone. */
export async function giveUpSession(studio: Studio, { manager }: Session): Promise<void> {
  const { state, page } = studio;
  if (!manager || state.manager !== manager) return;
  forgetKeyboard(studio);
  page.mechanical?.detachManager();
  state.manager = null;
  try {
    if (manager.close) await manager.close();
    else if (isHeSdkManager(manager) && manager.disconnect) await manager.disconnect();
    else await manager.hidDevice?.close();
    if (isHeSdkManager(manager)) await manager.destroy?.();
  } catch {
    // The connection's own error is the one that helps.
  }
  page.gate.updateConnectionStatus();
  page.live.clearLiveDepths();
  page.view.syncKeyboardView();
}

/** The page has something of a keyboard that wasn't read to the end, and its profile would get that with the next save. */
export async function showSavedSettings({ state, page }: Studio): Promise<void> {
  // The way back from a mouse's page shows the keyboard's profile anew.
  if (peripheralTypeForModel(state.deviceLibrary.profileModelKey) !== PERIPHERAL_KEYBOARD) {
    state.keyboardProfileId = "";
    return;
  }
  await page.profiles?.activateProfileForLayout(state.layoutName);
}
