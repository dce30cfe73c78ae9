import type { FirmwareController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import { createFirmwareManifest, type ShippedImages } from "../../devices/he-keyboard/firmware-manifest";
import { createFirmwareController } from "../../features/firmware";
import type { FirmwareContext } from "../../features/firmware/context";
import { needsLinuxHidSetup } from "../linux/access-rule";
import { keyboardPageIsOpen } from "../navigation/surfaces";

const IMAGES_FILE = "./firmware/images.json";
/** Time limit for loading the list of images, because keyboards wait for the controller. */
const IMAGES_TIMEOUT_MS = 10_000;

export function wireFirmware(
  { state, dom, page }: Studio,
  images: ShippedImages,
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

/** Creates the controller of firmware updates. */
export async function startFirmware(studio: Studio): Promise<FirmwareController> {
  const { dom } = studio;
  const context = wireFirmware(studio, await readShippedImages());
  const { manifest } = context;
  const firmware = createFirmwareController(context);
  // Without an image, a keyboard can't be recovered.
  const canRecover = manifest.targets.some(({ sha256 }) => sha256);
  dom.gateFirmwareRecoveryButton.disabled = !canRecover;
  dom.gateFirmwareRecoveryButton.title = canRecover ? "" : "Not available in this version";
  return firmware;
}

/** Reads the list of images. Returns none if the file can't be read, so that nothing can be installed. */
async function readShippedImages(): Promise<ShippedImages> {
  try {
    const response = await fetch(IMAGES_FILE, {
      cache: "no-store",
      credentials: "same-origin",
      signal: AbortSignal.timeout(IMAGES_TIMEOUT_MS),
    });
    const images: unknown = response.ok ? await response.json() : null;
    return images && typeof images === "object" ? (images as ShippedImages) : {};
  } catch {
    return {};
  }
}
