import { isFileOrigin } from "../trusted-page";
import { isOvHidDevice, type OfferedDevice } from "./identities";

/**
 * Permissions that the studio's page always has. It keeps the screen on during firmware updates and copies commands.
 */
const PAGE_PERMISSIONS = new Set(["hid", "screen-wake-lock", "clipboard-sanitized-write"]);

export interface PermissionCheck {
  permission: string;
  /** "nobody" if the question comes without a page. For HID, the origin alone then decides. */
  asker: "studio" | "other" | "nobody";
  origin: string | undefined;
  mediaType?: string | undefined;
}

/** Returns whether the page has a permission. */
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

/**
 * Returns whether the page gets a permission that it asks for. It may use the microphone for the headset's meter, but
 * no camera.
 */
export function allowsRequest({ permission, fromStudio, url, mediaTypes = [] }: PermissionRequest): boolean {
  if (!fromStudio || !isFileOrigin(url)) return false;
  return (
    PAGE_PERMISSIONS.has(permission) ||
    (permission === "media" && mediaTypes.length > 0 && mediaTypes.every((type) => type === "audio"))
  );
}

/** Returns whether the page can see and open a device without asking the user. */
export function allowsDevice(
  question: { deviceType: string; origin: string; device: OfferedDevice | null | undefined },
  isGranted: (device: OfferedDevice) => boolean,
): boolean {
  const { deviceType, origin, device } = question;
  if (deviceType !== "hid" || !isFileOrigin(origin) || !device) return false;
  return isOvHidDevice(device) || isGranted(device);
}
