import {
  OV_PRO_VENDOR_ID,
  OV87_R_PRO_LAYOUT,
  OV87_R_PRO_PRODUCT_ID,
  OV100_R_PRO_LAYOUT,
  OV100_R_PRO_PRODUCT_ID,
} from "../../registry/usb-identities";
import { littleEndian, readLittleEndian, spans } from "../hid/bytes";
import { openHidDevice } from "../hid/hid-device";
import { pause as wait } from "../hid/pause";
import { sha256Hex } from "../hid/sha256";
import { type RProIapOptions, RProIapTransport, rProIapCommand } from "./r-pro-iap";
import { hasServiceCollection, SERVICE_USAGE, SERVICE_USAGE_PAGE } from "./r-pro-interfaces";

/** A firmware image for one particular board. */
export interface RProFirmwareTarget {
  readonly modelKey: string;
  /** Product id while the firmware runs. */
  readonly productId: number;
  readonly version: string;
  readonly versionRaw: number;
  readonly file: string;
  readonly size: number;
  /** 64 lower-case digits. It is "" until the maker releases an image, so that none is accepted. */
  readonly sha256: string;
  /** True if a transfer has been tested on a real keyboard. */
  readonly hardwareValidated: boolean;
}

const RELEASE = { version: "1.04", versionRaw: 0x0104, sha256: "", hardwareValidated: false };

const R_PRO_FIRMWARE: ReadonlyMap<string, RProFirmwareTarget> = new Map(
  [
    {
      ...RELEASE,
      modelKey: OV87_R_PRO_LAYOUT,
      productId: OV87_R_PRO_PRODUCT_ID,
      file: "./firmware/r-pro/ov87r-pro-0104.bin",
      size: 152_656,
    },
    {
      ...RELEASE,
      modelKey: OV100_R_PRO_LAYOUT,
      productId: OV100_R_PRO_PRODUCT_ID,
      file: "./firmware/r-pro/ov100r-pro-0104.bin",
      size: 149_680,
    },
  ].map((target) => [target.modelKey, Object.freeze(target)]),
);

/** Product ids that both boards may have during an update. */
export const R_PRO_BOOT_PRODUCT_IDS: readonly number[] = [0x33ff, 0x55ff];

const COMMAND = { enterBootloader: 0xc0, begin: 0xa0, block: 0xa1, end: 0xa4 };
const ENTER_DATA = [0x64, 0x00];
const END_DATA = [0xf4, 0x01];

const MAGIC = "INGCHIPS";
const BLOCK_SIZE_AT = 66;
const BLOCK_BYTES = 256;
const HEADER_BYTES = 128;
const LAST_BLOCK = 0xffff;
const ERASE_TIME = 600;

export function rProFirmwareTarget(modelKey: string): RProFirmwareTarget | null {
  return R_PRO_FIRMWARE.get(modelKey) ?? null;
}

function assertTarget(target: RProFirmwareTarget): void {
  if (rProFirmwareTarget(target.modelKey) !== target) throw new Error("Unknown R PRO firmware target.");
}

/** Returns the filters for the device chooser, for the running keyboard or for its bootloader. */
export function rProIapFilter(target: RProFirmwareTarget, boot = false): HIDDeviceFilter[] {
  assertTarget(target);
  return (boot ? R_PRO_BOOT_PRODUCT_IDS : [target.productId]).map((productId) => ({
    vendorId: OV_PRO_VENDOR_ID,
    productId,
    usagePage: SERVICE_USAGE_PAGE,
    usage: SERVICE_USAGE,
  }));
}

export function assertRProIapDevice(device: HIDDevice, target: RProFirmwareTarget, boot = false): void {
  const matches = rProIapFilter(target, boot).some(
    ({ vendorId, productId }) => vendorId === device.vendorId && productId === device.productId,
  );
  if (!matches || !hasServiceCollection(device)) {
    throw new Error("Select the matching R PRO firmware interface (FF00:01).");
  }
}

/** Returns the image if it is the right one for the board. Throws otherwise. */
export async function verifyRProFirmware(
  target: RProFirmwareTarget,
  source: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  assertTarget(target);
  return verifyRProImage(target, source);
}

export async function verifyRProImage(
  { size, sha256 }: Pick<RProFirmwareTarget, "size" | "sha256">,
  image: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  if (image.length !== size) throw new Error("R PRO firmware size does not match the pinned image.");
  if ((await sha256Hex(image)) !== sha256) {
    throw new Error("R PRO firmware hash does not match this model.");
  }
  const magic = String.fromCharCode(...image.subarray(0, MAGIC.length));
  if (magic !== MAGIC || readLittleEndian(image, BLOCK_SIZE_AT) !== BLOCK_BYTES) {
    throw new Error("Unrecognized R PRO firmware header.");
  }
  return image;
}

/** Restarts a running keyboard into its bootloader, which is a separate USB device. */
export async function enterRProBootloader(
  device: HIDDevice,
  target: RProFirmwareTarget,
  options?: RProIapOptions,
): Promise<void> {
  assertRProIapDevice(device, target);
  await openHidDevice(device);
  await new RProIapTransport(device, options).command(rProIapCommand(COMMAND.enterBootloader, ENTER_DATA));
}

export interface RProFlashProgress {
  /** In bytes, like `total`. */
  written: number;
  total: number;
  block: number;
  count: number;
}

export interface RProFlashOptions extends RProIapOptions {
  onProgress?(progress: RProFlashProgress): void;
}

export async function flashRProFirmware(
  device: HIDDevice,
  target: RProFirmwareTarget,
  source: Uint8Array<ArrayBuffer>,
  options?: RProFlashOptions,
): Promise<void> {
  assertRProIapDevice(device, target, true);
  await transferRProImage(device, await verifyRProFirmware(target, source), options);
}

/**
 * Sends an image that was verified before. The bootloader checks the whole image when it gets the last block.
 */
export async function transferRProImage(
  device: HIDDevice,
  image: Uint8Array,
  options: RProFlashOptions = {},
): Promise<void> {
  const { pause = wait, onProgress } = options;
  await openHidDevice(device);
  const transport = new RProIapTransport(device, options);
  const run = (command: number, data: ArrayLike<number>) => transport.command(rProIapCommand(command, data));

  await run(COMMAND.begin, image.subarray(0, HEADER_BYTES));
  await pause(ERASE_TIME);
  const payload = image.subarray(HEADER_BYTES);
  const blocks = spans(payload.length, BLOCK_BYTES);
  for (const [block, { offset, length }] of blocks.entries()) {
    const end = offset + length;
    const index = end === payload.length ? LAST_BLOCK : block;
    const place = [...littleEndian(index), ...littleEndian(offset, 4)];
    await run(COMMAND.block, [...place, ...payload.subarray(offset, end)]);
    onProgress?.({ written: end, total: payload.length, block, count: blocks.length });
  }
  await run(COMMAND.end, END_DATA);
}
