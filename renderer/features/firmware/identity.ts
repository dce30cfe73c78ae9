import type { FirmwareIdentity, FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";
import type { ProductInfo } from "../../devices/he-keyboard/firmware-updater";
import type { StudioState } from "../../studio/core/state";

export type ProtocolIdentity = NonNullable<StudioState["firmwareProtocolIdentity"]>;

import type { FirmwareContext } from "./context";

export interface FirmwareIdentities {
  /** Asks the keyboard's own firmware. Never fails. */
  probeConnectedFirmwareProtocolIdentity(device?: HIDDevice | null): Promise<ProtocolIdentity | null>;
  firmwareProtocolIdentityFromProductInfo(info: ProductInfo): ProtocolIdentity | null;
  firmwareIdentityForConnectedDevice(): FirmwareIdentity;
  verifiedConnectedFirmwareTarget(): FirmwareTarget | null;
  firmwareIdentityMatchesConnectedTarget(identity: FirmwareIdentity): boolean;
  /** The handle may still call itself open when the keyboard has long restarted. */
  connectedFirmwareAppDevice(): Promise<HIDDevice | null>;
  /** The one that the dialog is about. */
  activeFirmwareTarget(): FirmwareTarget | null;
  /** The connected keyboard needs an update before its newer features work. */
  firmwareUpdateRequired(): boolean;
}

export function createFirmwareIdentities(_context: FirmwareContext): FirmwareIdentities {
  throw new Error("Not written yet.");
}
