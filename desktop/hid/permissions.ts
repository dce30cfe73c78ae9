import { isFileOrigin } from "../trusted-page";
import { isOvHidDevice, type OfferedDevice } from "./identities";

/** What the studio's page may always do: the screen stays awake during a firmware update, commands can be copied. */
const PAGE_PERMISSIONS = new Set(["hid", "screen-wake-lock", "clipboard-sanitized-write"]);

export interface PermissionCheck {
  permission: string;
  /** Nobody, when the question comes without a page: then the origin alone answers for HID. */
  asker: "studio" | "other" | "nobody";
  origin: string | undefined;
  mediaType?: string | undefined;
}

/** The page asks whether it holds a permission. */
export function allowsCheck({ permission, asker, origin, mediaType }: PermissionCheck): boolean {
  if (!isFileOrigin(origin)) return false;
  if (asker === "nobody") return permission === "hid";
  if (asker === "other") return false;
  return (
    PAGE_PERMISSIONS.has(permission) || (permission === "media" && (!mediaType || mediaType === "audio"))
  );
}

export interface PermissionRequest {
  permission: string;
  fromStudio: boolean;
  url: string | undefined;
  mediaTypes?: readonly string[] | undefined;
}

/** The page asks to be given a permission: the microphone for the headset's meter, never a camera. */
export function allowsRequest({ permission, fromStudio, url, mediaTypes = [] }: PermissionRequest): boolean {
  if (!fromStudio || !isFileOrigin(url)) return false;
  return (
    PAGE_PERMISSIONS.has(permission) ||
    (permission === "media" && mediaTypes.length > 0 && mediaTypes.every((type) => type === "audio"))
  );
}

/** Which devices the page sees and opens without a chooser. */
export function allowsDevice(
  question: { deviceType: string; origin: string; device: OfferedDevice | null | undefined },
  isGranted: (device: OfferedDevice) => boolean,
): boolean {
  const { deviceType, origin, device } = question;
  if (deviceType !== "hid" || !isFileOrigin(origin) || !device) return false;
  return isOvHidDevice(device) || isGranted(device);
}
