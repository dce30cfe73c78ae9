/*
 * Tests the firmware update of R PRO keyboards, from the bytes of single reports to a complete
 * transfer. The first tests need no device and check how commands are split, how acknowledgements
 * are read and which images are accepted. The others use a simulated OV87RPRO, which has to be
 * chosen once as a running keyboard and again as a bootloader. The tests with a fault count
 * reports to place it at a known point of the transfer.
 */
import { beforeEach, expect, test } from "vitest";
import type { Bench } from "../../../simulator/bench";
import { timerClock } from "../../../simulator/clock";
import type { DeviceHandle } from "../../../simulator/handle";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { pause } from "../hid/pause";
import { simulatedDesk } from "../test/keyboards";
import {
  enterRProBootloader,
  flashRProFirmware,
  type RProFirmwareTarget,
  type RProFlashProgress,
  rProFirmwareTarget,
  rProIapFilter,
  transferRProImage,
  verifyRProFirmware,
  verifyRProImage,
} from "./r-pro-firmware";
import { parseRProIapAck, RProIapTransport, rProIapCommand, rProIapReports } from "./r-pro-iap";

passTimeAtOnce();

/** A made-up image that no real keyboard would accept. */
const IMAGE = Uint8Array.from({ length: 128 + 600 }, (_, index) => (index * 7) & 0xff);
IMAGE.set([..."INGCHIPS"].map((letter) => letter.charCodeAt(0)));
// verifyRProImage also looks at the header, and the test below shows that it refuses another value
// at byte 66.
IMAGE.set([0, 1], 66);

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");

test("the command that starts the bootloader, byte by byte", () => {
  const [report, ...others] = rProIapReports(rProIapCommand(0xc0, [0x64, 0]));
  // 126 hex digits are 63 bytes. The fifth byte is the payload length, here 7, and the rest of the
  // report is filled with zeros.
  expect(hex(report ?? new Uint8Array())).toBe("aa0000800700c002006400690f47".padEnd(126, "0"));
  expect(others).toEqual([]);
  // 100 bytes need two reports, with 56 and 44 bytes. The third byte is 1 in the first report and
  // 0 in the last.
  const [first, second] = rProIapReports(new Uint8Array(100));
  expect([first, second].map((part) => [...(part?.subarray(0, 6) ?? [])])).toEqual([
    [0xaa, 0, 1, 0x80, 56, 0],
    [0xaa, 0, 0, 0, 44, 0],
  ]);
});

test("an acknowledgement, plain or wrapped", () => {
  expect(parseRProIapAck(Uint8Array.of(0xb0, 2, 0xa1))).toEqual({ error: 2, command: 0xa1 });
  // The wrapped form has six bytes before the acknowledgement itself.
  expect(parseRProIapAck(Uint8Array.of(0xaa, 0, 0, 0, 0, 0, 0xb0, 0, 0xc0))).toEqual({
    error: 0,
    command: 0xc0,
  });
  // Without the command byte an acknowledgement is incomplete, so the result is null and not a
  // guess.
  expect(parseRProIapAck(Uint8Array.of(0xb0, 2))).toBeNull();
  expect(parseRProIapAck(Uint8Array.of(0xaa, 0xb0, 0, 0xc0))).toBeNull();
});

test("only the pinned image is accepted", async () => {
  const digest = await crypto.subtle.digest("SHA-256", IMAGE);
  const pin = { size: IMAGE.length, sha256: hex(new Uint8Array(digest)) };
  expect(await verifyRProImage(pin, IMAGE)).toEqual(IMAGE);
  await expect(verifyRProImage(pin, IMAGE.subarray(1))).rejects.toThrow("size does not match");
  // Byte 99 of the image is (99 * 7) & 0xff = 181, so writing 0 really changes it while the size
  // stays right.
  await expect(verifyRProImage(pin, IMAGE.with(99, 0))).rejects.toThrow("hash does not match");
  const other = IMAGE.with(66, 9);
  // The changed image gets its own matching hash. With the old one, the hash check would fail
  // first and the header check would never run.
  const sha256 = hex(new Uint8Array(await crypto.subtle.digest("SHA-256", other)));
  await expect(verifyRProImage({ ...pin, sha256 }, other)).rejects.toThrow(
    "Unrecognized R PRO firmware header.",
  );
});

let bench: Bench;
let keyboard: DeviceHandle;
let target: RProFirmwareTarget;

beforeEach(async () => {
  bench = simulatedDesk(timerClock());
  bench.traits.grantsAll = true;
  keyboard = await bench.plug("OV87RPRO");
  target = rProFirmwareTarget("OV87RPRO") as RProFirmwareTarget;
});

/**
 * The running keyboard and its bootloader are found with different filters, so boot has to fit the
 * keyboard's present state.
 */
async function choose(boot: boolean): Promise<HIDDevice> {
  bench.choose(keyboard);
  const [device] = await bench.hid.requestDevice({ filters: rProIapFilter(target, boot) });
  if (!device) throw new Error("Nothing was chosen.");
  return device;
}

/**
 * The device from before the switch isn't used again. The bootloader is requested as a device of
 * its own.
 */
async function bootloader(): Promise<HIDDevice> {
  await enterRProBootloader(await choose(false), target);
  return choose(true);
}

test("from the running keyboard through the bootloader and back", async () => {
  const device = await bootloader();
  const progress: RProFlashProgress[] = [];
  await transferRProImage(device, IMAGE, { onProgress: (step) => progress.push(step) });
  // Progress counts the 600 bytes after the 128-byte header. They make two blocks of 256 bytes and
  // a last one of 88.
  expect(progress.map(({ written, block }) => [written, block])).toEqual([
    [256, 0],
    [512, 1],
    [600, 2],
  ]);
  // Gives the simulated keyboard time to finish before its memory is read and it is chosen as a
  // running keyboard again.
  await pause(500);
  expect((keyboard.memory() as { image: Uint8Array }).image).toEqual(IMAGE);
  expect((await choose(false)).productId).toBe(target.productId);
  expect(keyboard.violations()).toEqual([]);
});

test.each([
  ["refuse-transfer", "R PRO bootloader rejected command 0xa1 (0x7)."],
  ["hasty-transfer", "R PRO bootloader acknowledged an incomplete command."],
  ["foreign-transfer", "R PRO firmware acknowledgement timed out."],
  ["lose-reply", "R PRO firmware acknowledgement timed out."],
  ["unplug", "The device was closed unexpectedly."],
])("%s ends the transfer, and the next one succeeds", async (fault, message) => {
  const device = await bootloader();
  const headerReports = 3;
  const blockReports = 5;
  // 3 + 5 - 1 = 7 reports pass, so the fault hits the last report of the first block, the one that
  // completes the command.
  keyboard.fail(fault, { after: headerReports + blockReports - 1 });
  await expect(transferRProImage(device, IMAGE)).rejects.toThrow(message);
  // A transfer that broke off must not leave a partial image behind.
  expect((keyboard.memory() as { image: unknown }).image).toBeNull();
  // An unplugged device can't take a second transfer. After the other faults, the same device has
  // to accept a full one.
  if (fault === "unplug") return;
  await transferRProImage(device, IMAGE);
});

test("only the pinned image for the connected board is sent", async () => {
  const device = await bootloader();
  const before = keyboard.exchanges;
  await expect(flashRProFirmware(device, target, IMAGE)).rejects.toThrow("size does not match");
  // Has the right size, so that the check gets past it and fails at the hash.
  const released = new Uint8Array(target.size);
  await expect(verifyRProFirmware(target, released)).rejects.toThrow("hash does not match");
  // The copy has equal fields and is still refused, so callers must pass the object that
  // rProFirmwareTarget returned.
  await expect(verifyRProFirmware({ ...target }, IMAGE)).rejects.toThrow("Unknown R PRO firmware target.");
  // The device is already in the bootloader, so it isn't the running interface that can be told to
  // start it.
  await expect(enterRProBootloader(device, target)).rejects.toThrow(
    "Select the matching R PRO firmware interface",
  );
  expect(keyboard.exchanges).toBe(before);
});

test("one command at a time", async () => {
  const device = await choose(false);
  const transport = new RProIapTransport(device);
  const command = rProIapCommand(0xc0, [0x64, 0]);
  await expect(transport.command(command)).rejects.toThrow("The R PRO firmware interface is closed.");
  await device.open();
  // Not awaited, so that the next command is sent while this one is still waiting for its answer.
  const first = transport.command(command);
  await expect(transport.command(command)).rejects.toThrow("already in progress");
  // The refused second command must not disturb the first, which still has to complete.
  await first;
});
