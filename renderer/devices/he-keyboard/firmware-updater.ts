import { ILLUMI_BOOTLOADER_PRODUCT_ID, ILLUMI_VENDOR_ID } from "../../registry/usb-identities";
import { bigEndian, readBigEndian, spans } from "../hid/bytes";
import { followDevice, openHidDevice } from "../hid/hid-device";
import { pause } from "../hid/pause";
import { ReplySlot, ReplyTimeout } from "../hid/reply-slot";
import { USB_MODES } from "./boards";
import { FirmwareProtocolError } from "./firmware-error";
import { RECORD_BYTES } from "./firmware-image";

/**
 * Reports in both directions: command, acknowledgement, packet number (two bytes), length, up to 50 bytes of
 * data.
 */
const REPORT_ID = 1;
const REPORT_BYTES = 63;
const HEADER_BYTES = 5;

const COMMAND = { handshake: 0x01, restart: 0x0b, packet: 0x0c, productInfo: 0x0d };
const RESTART_ACCEPTED = 3;
const PACKET_ACCEPTED = 0;
const START_AGAIN = 2;
const FINAL_PACKET = 0xffff;
/** Codes of errors after which the keyboard may still have carried out the request. */
const UNANSWERED = ["ack-timeout", "disconnected"];
const NO_DATA = new Uint8Array(0);

const ANSWER_TIME = 5000;
const LAST_WRITE_TIME = 1000;
const RESTART_PAUSE = 250;
const MAX_ATTEMPTS = 3;

interface Reply {
  readonly command: number;
  readonly acknowledgement: number;
  readonly packet: number;
  readonly data: Uint8Array;
}

/** The program's name for itself, and everything else that it reports. */
export interface ProductInfo {
  readonly bModel: string;
  readonly fields: readonly string[];
}

export interface TransferProgress {
  readonly phase: "transferring" | "restarting" | "finalizing";
  readonly attempt: number;
  readonly maxAttempts: number;
  /** Number of packets that the keyboard has accepted; for "restarting", the packet that it refused. */
  readonly packetIndex: number;
  readonly totalPackets: number;
  readonly percent: number;
}

export interface TransferOptions {
  onProgress?(progress: TransferProgress): void;
  /** Called before the packet that starts the new program. If it throws, the packet isn't sent. */
  onBeforeFinalize?(): Promise<unknown>;
}

export function isFirmwareBootloaderDevice({ vendorId, productId }: HIDDevice): boolean {
  return vendorId === ILLUMI_VENDOR_ID && productId === ILLUMI_BOOTLOADER_PRODUCT_ID;
}

export function isFirmwareAppDevice({ vendorId, productId }: HIDDevice): boolean {
  return vendorId === ILLUMI_VENDOR_ID && USB_MODES.has(productId);
}

/** Prepares a keyboard's program for requests about firmware. Call this before any other request to the program. */
export async function handshakeFirmwareApp(device: HIDDevice): Promise<void> {
  await openHidDevice(device);
  await askApp(device, COMMAND.handshake, "app-handshake", {
    silence: "The keyboard did not answer the required APP firmware handshake.",
    unwritten: (fault) => `The APP firmware handshake could not be written (${fault}).`,
  });
}

/** Restarts the keyboard into its bootloader. It disconnects and comes back as another device. */
export async function enterFirmwareBootloader(device: HIDDevice): Promise<void> {
  await handshakeFirmwareApp(device);
  await pause(RESTART_PAUSE);
  const { acknowledgement } = await askApp(device, COMMAND.restart, "bootloader-entry", {
    silence: "The keyboard did not acknowledge the protected bootloader restart. No firmware was written.",
    unwritten: (fault) =>
      `The protected bootloader command could not be written (${fault}). No firmware was written.`,
  });
  if (acknowledgement !== RESTART_ACCEPTED) {
    throw new FirmwareProtocolError(
      "bootloader-entry-rejected",
      `The keyboard rejected the protected bootloader restart (ACK ${acknowledgement}). No firmware was written.`,
    );
  }
}

/**
 * Reads the product information. The bootloader always answers this, the program only after the handshake.
 */
export async function queryFirmwareProductInfo(device: HIDDevice): Promise<ProductInfo> {
  await openHidDevice(device);
  const pages = new Map<number, Uint8Array>();
  const text = await exchange(device, COMMAND.productInfo, ({ command, packet, data }) => {
    if (command === COMMAND.productInfo) pages.set(packet, data);
    const first = pages.get(0);
    // The second page isn't needed, but would be mistaken for the answer to the next request.
    return first && pages.has(1) ? new TextDecoder().decode(first).replaceAll("\0", "").trim() : undefined;
  });
  const fields = (text.split("\n")[0] ?? "").split(",").map((field) => field.trim());
  const bModel = (fields[4] ?? "").toUpperCase();
  if (!bModel) {
    throw new FirmwareProtocolError(
      "product-model-missing",
      "Bootloader product information did not contain a B model.",
    );
  }
  return { bModel, fields };
}

/**
 * Sends the result of `prepareFirmwareTransferImage` to the bootloader and starts the new program. Each
 * packet waits until the previous one was accepted.
 */
export async function transferFirmwareImage(
  device: HIDDevice,
  image: Uint8Array<ArrayBuffer>,
  { onProgress, onBeforeFinalize }: TransferOptions = {},
): Promise<void> {
  await openHidDevice(device);
  const packets = spans(image.length, RECORD_BYTES);
  const report = (phase: TransferProgress["phase"], attempt: number, packetIndex: number) => {
    const percent = Math.floor((packetIndex / packets.length) * 100);
    const totalPackets = packets.length;
    onProgress?.({ phase, attempt, maxAttempts: MAX_ATTEMPTS, packetIndex, totalPackets, percent });
  };

  /** Returns the number of the packet after which the keyboard requested a restart of the transfer. */
  const sendAll = async (attempt: number): Promise<number | null> => {
    report("transferring", attempt, 0);
    for (const [packet, { offset, length }] of packets.entries()) {
      const data = image.subarray(offset, offset + length);
      const acknowledgement = await exchange(
        device,
        COMMAND.packet,
        ({ command, acknowledgement, packet: named }) => {
          if (command !== COMMAND.packet) return undefined;
          // If the previous packet is accepted twice, that must not count for this one. Not every answer has a
          // packet number.
          const isRepeated = acknowledgement === PACKET_ACCEPTED && ![packet, 0].includes(named);
          return isRepeated ? undefined : acknowledgement;
        },
        { packet, data },
      );
      if (acknowledgement === START_AGAIN) return packet;
      if (acknowledgement !== PACKET_ACCEPTED) {
        throw new FirmwareProtocolError("unexpected-ack", `Unexpected firmware ACK ${acknowledgement}.`);
      }
      report("transferring", attempt, packet + 1);
    }
    return null;
  };

  let attempt = 1;
  for (let refused = await sendAll(attempt); refused !== null; refused = await sendAll(attempt)) {
    report("restarting", attempt, refused);
    if (attempt === MAX_ATTEMPTS) {
      throw new FirmwareProtocolError(
        "ack-restart-limit",
        "The keyboard rejected the firmware transfer repeatedly.",
      );
    }
    attempt += 1;
  }
  await onBeforeFinalize?.();
  report("finalizing", attempt, packets.length);
  // The keyboard restarts at once, so the system may never confirm the packet. The keyboard's identity after
  // the restart shows whether the packet arrived.
  const last = requestReport(COMMAND.packet, FINAL_PACKET, new Uint8Array(RECORD_BYTES));
  await Promise.race([device.sendReport(REPORT_ID, last).catch(() => {}), pause(LAST_WRITE_TIME)]);
}

/** Sends a request and accepts any reply. The codes of its errors begin with `name`. */
async function askApp(
  device: HIDDevice,
  command: number,
  name: string,
  texts: { silence: string; unwritten(fault: string): string },
): Promise<Reply> {
  try {
    return await exchange(device, command, (reply) => reply);
  } catch (cause) {
    // A keyboard that restarts may disconnect before it has answered.
    if (cause instanceof FirmwareProtocolError && UNANSWERED.includes(cause.code)) {
      throw new FirmwareProtocolError(`${name}-timeout`, texts.silence);
    }
    const fault = (cause instanceof Error && cause.name) || "HID error";
    throw new FirmwareProtocolError(`${name}-write-failed`, texts.unwritten(fault), { cause });
  }
}

/** Sends one request to an open device. Returns the answer that `judge` finds in a reply. */
async function exchange<Answer>(
  device: HIDDevice,
  command: number,
  judge: (reply: Reply) => Answer | undefined,
  { packet = 0, data = NO_DATA } = {},
): Promise<Answer> {
  const replies = new ReplySlot<Reply>();
  const letGo = followDevice(navigator.hid, device, {
    report: ({ reportId, bytes }) => {
      if (reportId === REPORT_ID && bytes.length >= HEADER_BYTES) replies.offer(parseReply(bytes));
    },
    removed: () =>
      replies.cancel(new FirmwareProtocolError("disconnected", "The keyboard was disconnected.")),
  });
  let isWritten = false;
  const send = async () => {
    await device.sendReport(REPORT_ID, requestReport(command, packet, data));
    isWritten = true;
  };
  try {
    return await replies.ask({ judge, within: ANSWER_TIME, timeoutText: "" }, send);
  } catch (error) {
    if (!(error instanceof ReplyTimeout)) throw error;
    throw isWritten
      ? new FirmwareProtocolError("ack-timeout", "The keyboard did not acknowledge the firmware packet.")
      : new FirmwareProtocolError("write-timeout", "The firmware HID write did not finish.");
  } finally {
    letGo();
  }
}

function requestReport(command: number, packet: number, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const report = new Uint8Array(REPORT_BYTES);
  report.set([command, 0, ...bigEndian(packet), data.length]);
  report.set(data, HEADER_BYTES);
  return report;
}

function parseReply(bytes: Uint8Array): Reply {
  const [command = 0, acknowledgement = 0, , , length = 0] = bytes;
  const data = bytes.subarray(HEADER_BYTES, HEADER_BYTES + length);
  return { command, acknowledgement, packet: readBigEndian(bytes, 2), data };
}
