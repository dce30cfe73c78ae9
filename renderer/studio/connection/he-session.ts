import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { supportedWinLockSettings } from "../../devices/he-keyboard/game-lock";
import { layoutFromDeviceIdentityText } from "../../devices/he-keyboard/layout-detection";
import { type HeSdkManager, type HeSdkModule, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { copyBytes } from "../../devices/hid/bytes";
import type { LoadedSdk } from "../../devices/sdk-loader";
import { deviceRequestFilters, familyForModel, familyModels, OV75_RILO_LAYOUT } from "../../registry";
import type { Session } from "./session";

const DEVICE_INFO_REPORT = 0x01;

/**
 * Opens a Hall-effect keyboard. It counts as connected once the page shows its model, so that no setting of another model
 * can reach it. Returns null if the SDK opened nothing.
 */
export async function openHeKeyboard(studio: Studio, session: Session): Promise<HeSdkManager | null> {
  const manager = await ensureManager(studio, session.device);
  session.manager = manager;
  if (!(await manager.openDevice(session.device))) return null;
  await studio.page.identity.applyDetectedDeviceLayout(session.device, "USB descriptor");
  if (manager.hidDevice !== session.device)
    throw new Error("The keyboard was disconnected. Plug it in again.");
  studio.state.connected = true;
  session.opened = true;
  return manager;
}

/** Returns the SDK's manager. It is kept for the next Hall-effect keyboard until a connection fails. */
async function ensureManager(studio: Studio, device: HIDDevice): Promise<HeSdkManager> {
  const { state, page } = studio;
  // If a mechanical model is on screen, its SDK can't open this keyboard.
  if (familyForModel(state.layoutName) !== "he-keyboard")
    await page.readIn.setLayout(likelyModel(studio, device));
  if (isHeSdkManager(state.manager)) return state.manager;

  const sdk = (await page.core.ensureSdkForModel()) as LoadedSdk;
  const { HIDManager } = sdk.exports as HeSdkModule;
  const manager = new HIDManager({ deviceFilters: deviceRequestFilters() });
  sdk.adapter.prepareManager(manager, {
    getLayoutName: () => state.layoutName,
    getFirmwareModel: page.identity.connectedFirmwareAddressModel,
  });
  followManager(studio, manager);
  state.manager = manager;
  return manager;
}

function likelyModel({ page }: Studio, device: HIDDevice): string {
  const named = layoutFromDeviceIdentityText(device.productName, "");
  const matching = familyModels("he-keyboard").find(({ modelKey }) =>
    page.identity.studioConfigDeviceMatchesModel(device, modelKey),
  );
  return named || matching?.modelKey || OV75_RILO_LAYOUT;
}

function followManager({ state, page }: Studio, manager: HeSdkManager): void {
  const onDisconnect = () => {
    // Ignore older managers, and keyboards that were never connected or that Studio has released.
    if (state.manager === manager && state.connected) page.connection.handleHeKeyboardDisconnect();
  };
  manager.on("disconnected", onDisconnect);
  manager.on("disconnect", onDisconnect);
  manager.on("usbChange", () => {
    if (page.gamepad?.activeGamepadTransition()) page.gamepad.scheduleGamepadReconnect();
    else page.core.log("USB changed", "Re-read the device if controls look stale.");
  });
  manager.on("error", (error) => page.core.log("SDK error", errorMessage(error)));
  manager.on("winLockChanged", (rules) => {
    state.winLock = { ...state.winLock, ...supportedWinLockSettings(rules) };
    page.gameLock.renderWinLockControls();
  });
  manager.hidProtocol.on("reportData", ({ data }: { data: ArrayBufferView }) => {
    const report = copyBytes(data);
    if (report[0] === DEVICE_INFO_REPORT) page.readIn.keepInfoReport(report);
  });
}
