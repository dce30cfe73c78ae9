/*
 * Opens a mechanical keyboard through its model's SDK, then reads it and brings it in line with
 * its profile. Opening switches the page to the model first, since the SDK and its layout depend
 * on it, and marks the keyboard as connected once the device is open. Entering the workspace
 * relies on that session and manager, and shows the page after the settings have been reconciled.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import type { LoadedSdk } from "../../devices/sdk-loader";
import { forgetShownProfile } from "../../features/profiles/shown-profile";
import {
  type DeviceFilter,
  familyForModel,
  modelDeviceFilters,
  OV87_R_PRO_LAYOUT,
  OV100_R_PRO_LAYOUT,
  PERIPHERAL_KEYBOARD,
} from "../../registry";
import { type Session, showKeyboardPage, whileOpen } from "./session";
import type { MechanicalDisconnect } from "./session-end";

interface MechanicalSdk {
  readonly HIDManager: new (options: { deviceFilters: readonly DeviceFilter[] }) => KeyboardManager;
}

/**
 * Families that aren't listed are logged as "R Series".
 */
const SERIES: Readonly<Record<string, string>> = {
  "r-pro-keyboard": "R PRO Series",
  "pro-keyboard": "PRO Series",
};

export async function openMechanicalKeyboard(
  { state, page }: Studio,
  session: Session,
  modelKey: string,
  onDisconnect: MechanicalDisconnect,
): Promise<KeyboardManager> {
  const { device } = session;
  // Reading the keyboard while a profile is still being written would mix their settings.
  await page.profiles?.profileWorkEnded();
  if (state.layoutName !== modelKey) {
    // Saved before setLayout, while the old model is still the current one. Neither this save nor
    // the activation is the final step: persistProfiles runs once after both.
    page.profiles?.saveActiveProfile({ persist: false });
    await page.readIn.setLayout(modelKey);
    await page.profiles?.activateProfileForLayout(modelKey, { apply: false });
    page.profiles?.persistProfiles();
  }
  const name = page.identity.layoutDisplayName(modelKey);
  const sdk = (await page.core.ensureSdkForModel(modelKey)) as LoadedSdk;
  const { HIDManager } = sdk.exports as MechanicalSdk;
  const manager = new HIDManager({ deviceFilters: modelDeviceFilters(modelKey) });
  // Both references are set before the device is opened, but connected stays untouched until
  // openDevice has succeeded. If it throws, the lines that report a connection aren't reached.
  session.manager = manager;
  state.manager = manager;
  manager.setLayout(page.core.makeSdkLayout());
  await manager.openDevice(device);
  page.mechanical?.attachManager(manager);
  // Passes the manager along, so the handler can tell which connection has ended.
  manager.on("disconnected", () => onDisconnect(manager, name));
  manager.on("error", (error) => page.core.log(`${name} error`, errorMessage(error)));

  state.connected = true;
  session.opened = true;
  state.connectedPhysicalLayout = "";
  state.deviceInfo = { modelKey, productName: device.productName || name };
  page.navigation.writeAppRoute("/", { replace: true });
  page.view.setKeyboardView("3d", { persistProfile: false, persistAccount: false });
  page.gate.updateConnectionStatus();
  page.gate.setGateState("connected", `${name} connected`);
  const series = SERIES[familyForModel(modelKey)] ?? "R Series";
  page.core.log("Device connected", `${name} · ${series} mechanical`);
  return manager;
}

/** Reads the keyboard, reconciles it with its profile and shows its page. */
export async function enterMechanicalWorkspace(
  studio: Studio,
  session: Session,
  manager: KeyboardManager,
  modelKey: string,
): Promise<void> {
  const { state, page } = studio;
  const { profiles } = page;
  const stillOpen = whileOpen(studio, session);
  await page.readIn.whileSettingsAreMixed(async () => {
    // Done before the read, so that the profile shown earlier doesn't count for the settings that
    // now arrive.
    forgetShownProfile(state, PERIPHERAL_KEYBOARD);
    await stillOpen(page.mechanical?.hydrate());
    if (!profiles) return;
    await stillOpen(page.workspaces.refreshCloudProfilesBeforeDeviceApply());
    // The keyboard has been read by now, and the activated profile is handed to the
    // reconciliation. Without profiles, the step ends after the read.
    const profile = await stillOpen(profiles.activateProfileForLayout(modelKey, { apply: false }));
    await stillOpen(profiles.reconcileActiveProfileAfterHydration(profile));
  });
  void profiles?.rememberConnectedPeripheral();
  await showKeyboardPage(studio, stillOpen);
  // Optional, as a manager may not have this method.
  manager.startReceiverMonitoring?.();
  if (modelKey === OV87_R_PRO_LAYOUT || modelKey === OV100_R_PRO_LAYOUT) {
    page.connection.startRProReceiverReconnectMonitoring();
  }
}
