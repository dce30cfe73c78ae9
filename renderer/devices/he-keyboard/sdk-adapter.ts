import type { SdkAdapter } from "../keyboard-manager";
import { gamepadSdkKeyRecords } from "./controller-targets";
import { installEarlyReplyGuard } from "./early-reply-guard";
import { installPerKeyTranslation } from "./per-key-translation";
import { type HeSdkManager, isHeSdkManager, type SdkDeviceIdentity } from "./sdk-types";

/** What the Hall-effect keyboards' SDK leaves to its host. */

export const prepareManager: SdkAdapter["prepareManager"] = (
  manager,
  { getLayoutName, getFirmwareModel },
) => {
  if (!isHeSdkManager(manager)) return;
  ensureGamepadKeys(manager);
  installEarlyReplyGuard(manager.hidProtocol);
  installPerKeyTranslation(manager, getLayoutName, getFirmwareModel);
};

/** The SDK keeps two records of the device, and a write that follows an old one addresses the wrong product. */
export const syncDeviceIdentity: SdkAdapter["syncDeviceIdentity"] = (manager) => {
  if (!isHeSdkManager(manager)) return;
  const { hidDevice, hidProtocol: protocol } = manager;
  ensureGamepadKeys(manager);
  installEarlyReplyGuard(protocol);

  const known: SdkDeviceIdentity = manager.device ?? protocol.curDevice ?? {};
  const pid = hidDevice?.productId ?? known.pid;
  const vid = hidDevice?.vendorId ?? known.vid;
  const product = hidDevice?.productName || known.product;
  if (manager.device) Object.assign(manager.device, pid && { pid }, vid && { vid }, product && { product });

  const current = protocol.curDevice ?? known;
  Object.assign(current, pid && { pid }, vid && { vid });
  // The SDK may know the product by a better name than USB does.
  if (!current.product && product) current.product = product;
  protocol.curDevice = current;
};

/** Without this list the SDK drops controller mappings, and its next write of the key map would erase them. */
function ensureGamepadKeys({ hidProtocol }: HeSdkManager): void {
  if (!hidProtocol.gamePadKeys?.length) hidProtocol.gamePadKeys = gamepadSdkKeyRecords();
}
