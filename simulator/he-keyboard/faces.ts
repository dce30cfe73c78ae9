/*
 * Describes the HID interfaces that the keyboard shows over USB, as a keyboard and as a
 * bootloader. A running keyboard has one interface for media keys and one for settings, both with
 * the same identity. The bootloader has a single interface with its own product ID.
 */
import {
  ILLUMI_BOOTLOADER_PRODUCT_ID,
  ILLUMI_CONFIG_USAGE,
  ILLUMI_CONFIG_USAGE_PAGE,
  ILLUMI_VENDOR_ID,
  OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  OV_GAMEPAD_XBOX_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";
import type { Collection, Face } from "../firmware";
import type { UsbMode } from "./commands/command";
import { REPORT_BYTES, REPORT_ID } from "./frames";

const reports = [{ reportId: REPORT_ID, bytes: REPORT_BYTES }];

/** Volume and playback keys. The page sees their interface next to the one for settings. */
const MEDIA: Collection = {
  usagePage: 0x0c,
  usage: 0x01,
  inputReports: [{ reportId: 3, bytes: 2 }],
};

const CONFIGURATION: Collection = {
  usagePage: ILLUMI_CONFIG_USAGE_PAGE,
  usage: ILLUMI_CONFIG_USAGE,
  inputReports: reports,
  outputReports: reports,
};

const UPDATE: Collection = { usagePage: 0xff00, usage: 0x01, inputReports: reports, outputReports: reports };

/** The interface that accepts requests. */
export const REQUESTS = "requests";

/**
 * Only the product ID depends on the USB mode: the keyboard's own in "keyboard", a shared gamepad
 * ID in the two others. The collections stay the same, so settings can be reached in each mode.
 */
export function keyboardFaces(productName: string, keyboardId: number, mode: UsbMode): Face[] {
  const productIds = {
    keyboard: keyboardId,
    xbox: OV_GAMEPAD_XBOX_PRODUCT_ID,
    classic: OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  };
  const identity = { vendorId: ILLUMI_VENDOR_ID, productId: productIds[mode], productName };
  return [
    { ...identity, id: "media", collections: [MEDIA] },
    { ...identity, id: REQUESTS, collections: [CONFIGURATION] },
  ];
}

/** Returns the bootloader's interface, which has no name. */
export function bootloaderFaces(): Face[] {
  const identity = { vendorId: ILLUMI_VENDOR_ID, productId: ILLUMI_BOOTLOADER_PRODUCT_ID, productName: "" };
  // Sharing the id REQUESTS with the running keyboard lets the firmware send its answers to the
  // same place in both states.
  return [{ ...identity, id: REQUESTS, collections: [UPDATE] }];
}
