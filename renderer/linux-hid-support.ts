/*
 * Turns USB ids into udev rules and a shell command that installs them, and decides from a failed
 * open whether that command is worth showing. The rule text is built once, when the module loads,
 * and the command embeds it whole. At run time, needsLinuxHidSetup combines two independent
 * checks: the platform must look like Linux and the error must read like a refused open.
 */
import {
  ILLUMI_VENDOR_ID,
  OV_PRO_VENDOR_ID,
  OV_R_PRO_RECEIVER_PRODUCT_ID,
  OV_R_PRO_UPDATE_PRODUCT_IDS,
  OV75_PRO_V2_PRODUCT_ID,
  OV87_R_PRO_PRODUCT_ID,
  OV100_R_PRO_PRODUCT_ID,
  OVR_VENDOR_ID,
  OVR61_PRODUCT_ID,
  OVR87_PRODUCT_ID,
  OVR87_VENDOR_ID,
  OVR100_LEGACY_PRODUCT_ID,
  OVR100_LEGACY_VENDOR_ID,
  OVR100_PRODUCT_ID,
  OVR100_VENDOR_ID,
  OVR100_WEB_PRODUCT_ID,
  OVR100_WEB_VENDOR_ID,
  VO61_PRO_FACTORY_PRODUCT_ID,
  VO61_PRO_PRODUCT_ID,
  VO61_R_PRO_PRODUCT_ID,
} from "./registry/usb-identities";

interface NavigatorLike {
  userAgentData?: { platform?: string };
  platform?: string;
  userAgent?: string;
}

/** All but the Hall-effect keyboards, whose vendor id alone tells them. */
const KEYBOARD_PRODUCTS: readonly (readonly [vendorId: number, productId: number])[] = [
  [OVR_VENDOR_ID, OVR61_PRODUCT_ID],
  [OVR87_VENDOR_ID, OVR87_PRODUCT_ID],
  [OVR100_VENDOR_ID, OVR100_PRODUCT_ID],
  [OVR100_LEGACY_VENDOR_ID, OVR100_LEGACY_PRODUCT_ID],
  [OVR100_WEB_VENDOR_ID, OVR100_WEB_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, OV75_PRO_V2_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, VO61_PRO_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, VO61_PRO_FACTORY_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, VO61_R_PRO_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, OV87_R_PRO_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, OV_R_PRO_RECEIVER_PRODUCT_ID],
  [OV_PRO_VENDOR_ID, OV100_R_PRO_PRODUCT_ID],
  ...OV_R_PRO_UPDATE_PRODUCT_IDS.map((productId) => [OV_PRO_VENDOR_ID, productId] as const),
];

/** Lets the user at the screen open these keyboards' raw HID nodes. */
export const LINUX_HID_UDEV_RULE = [
  "# Orvanta Studio HID access for supported HE, R Series and PRO keyboards.",
  accessRule(ILLUMI_VENDOR_ID),
  ...KEYBOARD_PRODUCTS.map(([vendor, product]) => accessRule(vendor, product)),
].join("\n");

/**
 * The rules travel inside single quotes in the shell, so no rule or comment line may contain one;
 * their own double quotes pass through unchanged. The reload comes before the trigger, because the
 * trigger replays device events and those must meet the new rules.
 */
export const LINUX_HID_SETUP_COMMAND = [
  `printf '%s\\n' '${LINUX_HID_UDEV_RULE}' | sudo tee /etc/udev/rules.d/50-orvanta-he.rules >/dev/null`,
  "sudo udevadm control --reload-rules",
  "sudo udevadm trigger",
].join("\n");

const OPEN_ERROR =
  /failed to open the device|failed to open.*hidraw|file_error_access_denied|permission denied|access denied/i;

/**
 * Without a product id, the idProduct match is left out and the rule covers every hidraw node of
 * that vendor.
 */
function accessRule(vendorId: number, productId?: number): string {
  return [
    'KERNEL=="hidraw*"',
    'SUBSYSTEM=="hidraw"',
    `ATTRS{idVendor}=="${hexadecimal(vendorId)}"`,
    ...(productId ? [`ATTRS{idProduct}=="${hexadecimal(productId)}"`] : []),
    'MODE="0660"',
    'GROUP="plugdev"',
    'TAG+="uaccess"',
  ].join(", ");
}

/**
 * udev compares ids as text, and sysfs writes them as four lowercase hex digits. Hence the
 * padding: 255 becomes "00ff", not "ff".
 */
function hexadecimal(id: number): string {
  return id.toString(16).padStart(4, "0");
}

export function isLinuxPlatform(navigatorLike: NavigatorLike = {}): boolean {
  const reported = [navigatorLike.userAgentData?.platform, navigatorLike.platform, navigatorLike.userAgent]
    .filter(Boolean)
    .join(" ");
  // Android browsers also report Linux in their user agent, so they are ruled out separately. With
  // nothing reported, the text is empty and the answer is false.
  return /linux|x11/i.test(reported) && !/android/i.test(reported);
}

/** Whether opening a device failed the way it does when the access rule is missing. */
export function isLinuxHidOpenError(error: unknown): boolean {
  // Anything can be thrown. Null and undefined become an empty object here, and a bare string has
  // no message, so the next line tests its text through String instead.
  const { name = "", message } = (error ?? {}) as Partial<Error>;
  return OPEN_ERROR.test(`${name} ${message || String(error)}`);
}

export function needsLinuxHidSetup(error: unknown, navigatorLike: NavigatorLike = {}): boolean {
  return isLinuxPlatform(navigatorLike) && isLinuxHidOpenError(error);
}
