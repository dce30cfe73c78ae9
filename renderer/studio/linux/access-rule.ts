/*
 * Builds the udev rule as text, wraps it in the shell command that installs it, and decides
 * whether an error on this platform calls for that set-up. Both texts are put together while the
 * module loads, so accessRule and hexadecimal have to stay hoisted function declarations.
 */
import { ILLUMI_VENDOR_ID, MECHANICAL_USB_IDENTITIES } from "../../registry/usb-identities";

interface NavigatorLike {
  userAgentData?: { platform?: string };
  platform?: string;
  userAgent?: string;
}

/** Gives the user at the screen access to these keyboards' raw HID nodes. */
export const LINUX_HID_UDEV_RULE = [
  "# Orvanta Studio HID access for supported HE, R Series and PRO keyboards.",
  // The vendor id is enough to identify Hall-effect keyboards.
  accessRule(ILLUMI_VENDOR_ID),
  ...MECHANICAL_USB_IDENTITIES.map(({ vendorId, productId }) => accessRule(vendorId, productId)),
].join("\n");

/**
 * The rule stands in single quotes, so it must not contain one itself. The rules are reloaded
 * before the trigger, which applies them to keyboards that are already plugged in.
 */
export const LINUX_HID_SETUP_COMMAND = [
  `printf '%s\\n' '${LINUX_HID_UDEV_RULE}' | sudo tee /etc/udev/rules.d/50-orvanta-he.rules >/dev/null`,
  "sudo udevadm control --reload-rules",
  "sudo udevadm trigger",
].join("\n");

const OPEN_ERROR =
  /failed to open the device|failed to open.*hidraw|file_error_access_denied|permission denied|access denied/i;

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
 * udev compares ids as text, so the leading zeros matter: 0x265 has to become "0265".
 */
function hexadecimal(id: number): string {
  return id.toString(16).padStart(4, "0");
}

export function isLinuxPlatform(navigatorLike: NavigatorLike = {}): boolean {
  const reported = [navigatorLike.userAgentData?.platform, navigatorLike.platform, navigatorLike.userAgent]
    .filter(Boolean)
    .join(" ");
  return /linux|x11/i.test(reported) && !/android/i.test(reported);
}

/** Returns true if a device failed to open the way it does without the access rule. */
export function isLinuxHidOpenError(error: unknown): boolean {
  // A thrown string has no message, so its own text is tested. Null is tested as "null".
  const { name = "", message } = (error ?? {}) as Partial<Error>;
  return OPEN_ERROR.test(`${name} ${message || String(error)}`);
}

export function needsLinuxHidSetup(error: unknown, navigatorLike: NavigatorLike = {}): boolean {
  return isLinuxPlatform(navigatorLike) && isLinuxHidOpenError(error);
}
