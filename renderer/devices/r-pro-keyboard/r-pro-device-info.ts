/*
 * Reads the device-info reply of R PRO keyboards and decides whether it belongs to the expected
 * model. Parsing adds the R PRO fields to those that the shared parser finds. The check is a
 * separate step: it compares the parsed values with the PRODUCTS entry of the model and throws on
 * any difference.
 */
import {
  OV_PRO_VENDOR_ID,
  OV87_R_PRO_LAYOUT,
  OV87_R_PRO_PRODUCT_ID,
  OV100_R_PRO_LAYOUT,
  OV100_R_PRO_PRODUCT_ID,
  VO61_R_PRO_LAYOUT,
  VO61_R_PRO_PRODUCT_ID,
} from "../../registry/usb-identities";
import { type ProDeviceInfo, parseDeviceInfo } from "../pro-keyboard/pro-device-info";
import { KEY_SLOT_COUNT } from "../pro-keyboard/pro-key-tables";

export interface RProDeviceInfo extends ProDeviceInfo {
  keyboardId: number;
  keySlotCount: number;
  macroMemoryBytes: number;
  customLightingBankCount: number;
}

/** Values that identify a board. */
interface RProProduct {
  /** Product id when connected by cable. */
  productId: number;
  /** Product id that the firmware reports. */
  firmwareProductId: number;
  keyboardId: number;
  protocols: readonly number[];
  /** True if it can also connect through the 2.4 GHz receiver. */
  wireless: boolean;
}

/**
 * Values that the OV87 and OV100 entries share.
 */
const V2 = { keyboardId: 0, protocols: [2, 3], wireless: true };

/**
 * The key is the layout's product name. The VO61 board needs two different product ids, because
 * its firmware reports the number of the vendor id in that field.
 */
export const PRODUCTS: ReadonlyMap<string, RProProduct> = new Map([
  [
    VO61_R_PRO_LAYOUT,
    {
      productId: VO61_R_PRO_PRODUCT_ID,
      firmwareProductId: OV_PRO_VENDOR_ID,
      keyboardId: 11,
      protocols: [2],
      wireless: false,
    },
  ],
  [OV87_R_PRO_LAYOUT, { ...V2, productId: OV87_R_PRO_PRODUCT_ID, firmwareProductId: OV87_R_PRO_PRODUCT_ID }],
  [
    OV100_R_PRO_LAYOUT,
    { ...V2, productId: OV100_R_PRO_PRODUCT_ID, firmwareProductId: OV100_R_PRO_PRODUCT_ID },
  ],
]);

/** Number of color banks that have commands. */
const COLOR_BANKS = 5;
const MACRO_UNIT = 256;
const MOST_MACRO_BYTES = 16_384;

/**
 * Fields that are read here count as 0 if the reply is too short for them. With 8 macro units the
 * memory is 8 * 256 = 2048 bytes, and a reported bank count of 9 is lowered to 5.
 */
export function parseRProDeviceInfo(bytes: Uint8Array): RProDeviceInfo {
  if (bytes[0] !== 0xaa || bytes[1] !== 0xbb) throw new Error("Invalid R PRO device-info signature.");
  const info = parseDeviceInfo(bytes);
  return {
    ...info,
    keyboardId: bytes[10] ?? 0,
    keySlotCount: bytes[12] ?? 0,
    macroMemoryBytes: info.macroUnits * MACRO_UNIT,
    customLightingBankCount: Math.min(bytes[18] ?? 0, COLOR_BANKS),
  };
}

/** Throws unless it is the board that the model's addresses and tables are for. */
export function assertRProIdentity(info: RProDeviceInfo, modelKey = ""): void {
  // An unknown model has no entry, which leaves matches undefined and so throws like a wrong
  // board.
  const product = PRODUCTS.get(modelKey);
  const matches =
    product &&
    info.vendorId === OV_PRO_VENDOR_ID &&
    info.productId === product.firmwareProductId &&
    info.keyboardId === product.keyboardId &&
    product.protocols.includes(info.protocol) &&
    info.keySlotCount === KEY_SLOT_COUNT;
  if (!matches) {
    throw new Error("The R PRO firmware identity or protocol does not match the supplied SDK.");
  }
  // Accepts 1 to 64 units. A reply with 0 units is refused, and so is one with 65, which would be
  // 16,640 bytes.
  if (info.macroMemoryBytes < MACRO_UNIT || info.macroMemoryBytes > MOST_MACRO_BYTES) {
    throw new Error("The keyboard reported an unsupported macro memory size.");
  }
}
