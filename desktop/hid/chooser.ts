/*
 * Decides which devices the user can pick from and builds the message box for that choice. The
 * offered devices are narrowed first, and the resulting list then determines the texts and the
 * buttons. Both must use the same list, because a button's number is also the index of its device.
 */
import { ILLUMI_BOOTLOADER_PRODUCT_ID } from "../../renderer/registry/usb-identities";
import {
  deviceLabel,
  hidIdentity,
  isOvHidDevice,
  isOvMouseDevice,
  type OfferedDevice,
  OV_CORDA_HID_IDENTITY,
} from "./identities";

export interface ChooserTexts {
  readonly title: string;
  readonly message: string;
  readonly detail: string;
}

/**
 * Used for an empty list, which the texts further below aren't meant for.
 */
export const NO_DEVICE_FOUND: ChooserTexts = {
  title: "No device found",
  message: "No supported device is connected.",
  detail: "Connect it with its USB cable, or plug in its wireless receiver, then try again.",
};

const isHeadset = (device: OfferedDevice) => hidIdentity(device) === OV_CORDA_HID_IDENTITY;

/** Texts of the device list. The first case that fits the listed devices is used. */
const CASES: readonly (readonly [fits: (choices: readonly OfferedDevice[]) => boolean, ChooserTexts])[] = [
  [
    (choices) => choices.every(({ productId }) => productId === ILLUMI_BOOTLOADER_PRODUCT_ID),
    {
      title: "Select firmware updater",
      message: "Select Unknown Device (2E3C:2F00) to continue the verified firmware update.",
      detail: "Keep the keyboard connected until Orvanta Studio finishes the update.",
    },
  ],
  [
    (choices) => choices.every(isHeadset),
    {
      title: "Select OV Corda",
      message: "Select the OV Corda USB dongle control interface.",
      detail: "Audio remains connected in Windows while Studio opens only the HID control interface.",
    },
  ],
  [
    (choices) => choices.every(isOvMouseDevice),
    {
      title: "Select mouse",
      message: "Select the mouse receiver or USB connection.",
      detail: "Studio opens only the mouse configuration interface.",
    },
  ],
  [
    (choices) => choices.some(isHeadset),
    {
      title: "Select a device",
      message: "Choose the Orvanta device you want to configure.",
      detail: "Pick OV Corda for headset controls, or the USB/config entry for your keyboard.",
    },
  ],
  [
    () => true,
    {
      title: "Select keyboard",
      message: "Select the Orvanta keyboard configuration interface.",
      detail: "Choose the USB/config HID entry if more than one keyboard entry is listed.",
    },
  ],
];

/** Returns the studio's own devices, or all devices that match the page's request if there are none. */
export function choicesAmong<Device extends OfferedDevice>(offered: readonly Device[]): readonly Device[] {
  // One device of our own is enough to hide the others. With a keyboard and an unrelated device,
  // only the keyboard remains.
  const ours = offered.filter(isOvHidDevice);
  return ours.length > 0 ? ours : offered;
}

/**
 * Expects at least one device, since "every" is true for an empty list and would select the
 * firmware texts. The order matters too: a headset alone must match before the case for a headset
 * among others.
 */
export function chooserTexts(choices: readonly OfferedDevice[]): ChooserTexts {
  // The last case fits any list, so a case is always found and the cast holds.
  return (CASES.find(([fits]) => fits(choices)) as (typeof CASES)[number])[1];
}

/**
 * Buttons follow the order of the devices, with Cancel after them. For two devices the answers 0
 * and 1 pick one, and 2 cancels without matching a device.
 */
export function chooserBox(choices: readonly OfferedDevice[]) {
  return {
    type: "question" as const,
    ...chooserTexts(choices),
    buttons: [...choices.map(deviceLabel), "Cancel"],
    defaultId: 0,
    cancelId: choices.length,
    noLink: true,
  };
}
