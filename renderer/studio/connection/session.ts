import type { Studio } from "../../core/page";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import { showsKeyboard } from "../../features/profiles/page-owner";

/** One keyboard's connection, from the moment that it is attempted. */
export interface Session {
  readonly device: HIDDevice;
  /** Null until the manager is created. One manager may serve several sessions. */
  manager: KeyboardManager | null;
  /** True once the keyboard was open and counted as connected. */
  opened: boolean;
}

/**
 * Thrown when the keyboard was unplugged while it was being connected. The disconnect has been handled by
 * then.
 */
class KeyboardLeft extends Error {
  override name = "KeyboardLeft";
}

export function sessionIsOpen({ state, page }: Studio, { device, manager }: Session): boolean {
  return state.manager === manager && manager?.hidDevice === device && page.core.hasDevice();
}

/** Waits for a step, and throws if this session's keyboard was disconnected in the meantime. */
export type WhileOpen = <Result>(pending: Result | Promise<Result>) => Promise<Result>;

export function whileOpen(studio: Studio, session: Session): WhileOpen {
  return async (pending) => {
    const result = await pending;
    if (!sessionIsOpen(studio, session)) throw new KeyboardLeft();
    return result;
  };
}

/** Shows the keyboard's page, after any switch to another page has ended. */
export async function showKeyboardPage({ page }: Studio, stillOpen: WhileOpen): Promise<void> {
  await stillOpen(page.navigation.familySwitchSettled());
  await page.workspaces.showStudioWorkspace();
}

/** Clears what the page knew about a keyboard that is no longer connected. */
export function forgetKeyboard(studio: Studio): void {
  const { state, page } = studio;
  page.readIn.forgetReadSettings();
  state.connected = false;
  state.deviceData = null;
  state.deviceInfo = null;
  state.deviceInfoLayout = "";
  state.firmwareProtocolIdentity = null;
  state.connectedPhysicalLayout = "";
  // The page has settings of the keyboard that its profile doesn't have.
  if (!state.shownProfileIds.keyboard) {
    void page.readIn.whileSettingsAreMixed(() => showSavedSettings(studio));
  }
}

/** Cleans up after a failed attempt. A manager that a later attempt has created is left alone. */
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
    // The connection's own error is more helpful than this one.
  }
  page.gate.updateConnectionStatus();
  page.live.clearLiveDepths();
  page.view.syncKeyboardView();
}

/**
 * Shows the profile's saved settings again after a keyboard was only partly read, so that the user can edit them. On
 * another device's page, the return to the keyboard's page does so.
 */
export async function showSavedSettings({ state, page }: Studio): Promise<void> {
  if (!showsKeyboard(state)) return;
  await page.profiles?.activateProfileForLayout(state.layoutName);
}
