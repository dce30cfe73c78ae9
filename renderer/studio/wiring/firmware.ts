import type { FirmwareController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import {
  createFirmwareManifest,
  type ShippedImages,
  WITHOUT_LIST,
} from "../../devices/he-keyboard/firmware-manifest";
import { pause } from "../../devices/hid/pause";
import { createFirmwareController } from "../../features/firmware";
import type { FirmwareContext } from "../../features/firmware/context";
import { needsLinuxHidSetup } from "../linux/access-rule";
import { keyboardPageIsOpen } from "../navigation/surfaces";

const IMAGES_FILE = "./firmware/images.json";
/** Time limit for loading the list of images, because keyboards wait for the controller. */
const IMAGES_TIMEOUT_MS = 10_000;
/** Time until the list is requested again if it couldn't be loaded. */
const IMAGES_AGAIN_MS = 10_000;

export function wireFirmware(
  { state, dom, page }: Studio,
  images: ShippedImages | null,
): Omit<FirmwareContext, "parts"> {
  return {
    state,
    dom,
    page,
    manifest: createFirmwareManifest(images),
    isKeyboardPageOpen: () => keyboardPageIsOpen(state),
    needsLinuxSetup: (error) => needsLinuxHidSetup(error, navigator),
  };
}

/** Creates the controller of firmware updates. If the list of images can't be loaded, the controller gets it later. */
export async function startFirmware(studio: Studio): Promise<FirmwareController> {
  const images = await readShippedImages();
  const context = wireFirmware(studio, images);
  const firmware = createFirmwareController(context);
  offerRecovery(context, images);
  if (!images) void includeImagesLater(context);
  return firmware;
}

/** Enables recoveries if there is an image, because a keyboard can't be recovered without one. */
function offerRecovery(
  { dom, manifest }: Omit<FirmwareContext, "parts">,
  images: ShippedImages | null,
): void {
  const { gateFirmwareRecoveryButton: button } = dom;
  button.disabled = !manifest.targets.some(({ sha256 }) => sha256);
  const reason = images ? "Not available in this version" : WITHOUT_LIST;
  button.title = button.disabled ? reason : "";
}

/** Requests the list of images until it is loaded, then offers what it contains. */
async function includeImagesLater(context: ReturnType<typeof wireFirmware>): Promise<void> {
  let images: ShippedImages | null;
  do {
    await pause(IMAGES_AGAIN_MS);
    images = await readShippedImages();
  } while (!images);
  context.manifest.includeImages(images);
  offerRecovery(context, images);
  context.page.gate.updateConnectionStatus();
}

/** Reads the list of images. Returns null if the file can't be read. */
async function readShippedImages(): Promise<ShippedImages | null> {
  try {
    const response = await fetch(IMAGES_FILE, {
      cache: "no-store",
      credentials: "same-origin",
      signal: AbortSignal.timeout(IMAGES_TIMEOUT_MS),
    });
    const images: unknown = response.ok ? await response.json() : null;
    return images && typeof images === "object" ? (images as ShippedImages) : null;
  } catch {
    return null;
  }
}
