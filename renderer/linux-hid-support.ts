interface NavigatorLike {
  userAgentData?: { platform?: string };
  platform?: string;
  userAgent?: string;
}

/** Every product of this vendor is a keyboard of ours; the other boards are named one by one. */
const HE_VENDOR = "2e3c";

const KEYBOARD_PRODUCTS: readonly (readonly [vendor: string, product: string])[] = [
  ["35ae", "0251"],
  ["36ae", "0265"],
  ["36ae", "0260"],
  ["258a", "0049"],
  ["7dfa", "37a1"],
  ["36b0", "304c"],
  ["36b0", "3071"],
  ["36b0", "304d"],
  ["36b0", "302d"],
  ["36b0", "5005"],
  ["36b0", "5002"],
  ["36b0", "5006"],
  ["36b0", "33ff"],
  ["36b0", "55ff"],
];

/** Lets the user at the screen open these keyboards' raw HID nodes. */
export const LINUX_HID_UDEV_RULE = [
  "# Orvanta Studio HID access for supported HE, R Series and PRO keyboards.",
  accessRule(HE_VENDOR),
  ...KEYBOARD_PRODUCTS.map(([vendor, product]) => accessRule(vendor, product)),
].join("\n");

export const LINUX_HID_SETUP_COMMAND = [
  `printf '%s\\n' '${LINUX_HID_UDEV_RULE}' | sudo tee /etc/udev/rules.d/50-orvanta-he.rules >/dev/null`,
  "sudo udevadm control --reload-rules",
  "sudo udevadm trigger",
].join("\n");

const OPEN_ERROR =
  /failed to open the device|failed to open.*hidraw|file_error_access_denied|permission denied|access denied/i;

function accessRule(vendor: string, product?: string): string {
  return [
    'KERNEL=="hidraw*"',
    'SUBSYSTEM=="hidraw"',
    `ATTRS{idVendor}=="${vendor}"`,
    ...(product ? [`ATTRS{idProduct}=="${product}"`] : []),
    'MODE="0660"',
    'GROUP="plugdev"',
    'TAG+="uaccess"',
  ].join(", ");
}

export function isLinuxPlatform(navigatorLike: NavigatorLike = {}): boolean {
  const reported = [navigatorLike.userAgentData?.platform, navigatorLike.platform, navigatorLike.userAgent]
    .filter(Boolean)
    .join(" ");
  return /linux|x11/i.test(reported) && !/android/i.test(reported);
}

/** Whether opening a device failed the way it does when the access rule is missing. */
export function isLinuxHidOpenError(error: unknown): boolean {
  const { name = "", message } = (error ?? {}) as Partial<Error>;
  return OPEN_ERROR.test(`${name} ${message || String(error)}`);
}

export function needsLinuxHidSetup(error: unknown, navigatorLike: NavigatorLike = {}): boolean {
  return isLinuxPlatform(navigatorLike) && isLinuxHidOpenError(error);
}
