import type { SdkAdapter } from "../keyboard-manager";
import { gamepadSdkKeyRecords } from "./controller-targets";
import { installEarlyReplyGuard } from "./early-reply-guard";
import { installPerKeyTranslation } from "./per-key-translation";
import { type HeSdkManager, isHeSdkManager, type SdkDeviceIdentity } from "./sdk-types";

/** Adds what the Hall-effect keyboards' SDK expects from its host. */

export const prepareManager: SdkAdapter["prepareManager"] = (
  manager,
  { getLayoutName, getFirmwareModel },
) => {
  if (!isHeSdkManager(manager)) return;
  ensureGamepadKeys(manager);
  installEarlyReplyGuard(manager.hidProtocol);
  installPerKeyTranslation(manager, getLayoutName, getFirmwareModel);
};

/**
 * Updates both of the SDK's records of the device. With an old one, a write would be addressed to the wrong
 * product.
 */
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
  // The SDK may have a better name for the product than USB.
  if (!current.product && product) current.product = product;
  protocol.curDevice = current;
};

/**
 * Adds the list of controls. Without it the SDK drops controller mappings, and its next write of the key map
 * would erase them.
 */
function ensureGamepadKeys({ hidProtocol }: HeSdkManager): void {
  if (!hidProtocol.gamePadKeys?.length) hidProtocol.gamePadKeys = gamepadSdkKeyRecords();
}
