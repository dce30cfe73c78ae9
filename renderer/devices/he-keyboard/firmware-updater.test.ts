/*
 * Runs the firmware update against a simulated keyboard and injects faults to check when a
 * transfer starts again, ignores a reply or gives up. `beforeEach` sets up the bench, `plug` puts
 * a keyboard on it, and `open` returns the device that the functions under test send to. Faults
 * are set on the keyboard plugged in last and strike after a given number of requests. Tests that
 * use `beginTransfer` succeed when it rejects with "All were taken.", because the new program must
 * not start there.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Bench } from "../../../simulator/bench";
import { timerClock } from "../../../simulator/clock";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { answerFirmware } from "../../../simulator/he-keyboard/update-files";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { pause } from "../hid/pause";
import { simulatedDesk } from "../test/keyboards";
import { prepareFirmwareTransferImage } from "./firmware-image";
import {
  enterFirmwareBootloader,
  isFirmwareAppDevice,
  isFirmwareBootloaderDevice,
  queryFirmwareProductInfo,
  type TransferProgress,
  transferFirmwareImage,
} from "./firmware-updater";

const MODEL = "VE75VIRADU";

passTimeAtOnce();

let bench: Bench;
let keyboard: DeviceHandle;

/** Opens the interface that accepts requests. */
async function open(): Promise<HIDDevice> {
  const devices = await bench.hid.getDevices();
  const device = devices.find(({ collections }) => collections[0]?.outputReports?.length);
  if (!device) throw new Error("The keyboard isn't on the bus.");
  await device.open();
  return device;
}

async function plug(firmware: string): Promise<HIDDevice> {
  // Replaces the shared `keyboard`, so later calls to `fail`, `memory` and `violations` concern
  // this one.
  keyboard = await bench.plug(MODEL, { firmware });
  return open();
}

async function shippedImage(): Promise<Uint8Array<ArrayBuffer>> {
  const file = await answerFirmware("./firmware/ov75he-3.22.13.bin")?.then((answer) => answer.bytes());
  // A missing file becomes an empty image, which is refused with "empty-image", so a test can't
  // pass by sending nothing.
  return prepareFirmwareTransferImage(file ?? new Uint8Array(0));
}

beforeEach(() => {
  bench = simulatedDesk(timerClock());
  bench.traits.grantsAll = true;
});

test("a keyboard restarts into its bootloader, takes the image and starts the new program", async () => {
  const old = await plug("3.21.08");
  expect([isFirmwareAppDevice(old), isFirmwareBootloaderDevice(old)]).toEqual([true, false]);
  expect(await queryFirmwareProductInfo(old)).toMatchObject({ bModel: MODEL, fields: { 5: "3.21.08" } });
  await enterFirmwareBootloader(old);
  // The acknowledgement comes before the restart is over. The bootloader is another device, so it
  // needs this wait and a new `open`; the old handle is of no more use.
  await pause(2000);

  const bootloader = await open();
  expect([isFirmwareAppDevice(bootloader), isFirmwareBootloaderDevice(bootloader)]).toEqual([false, true]);
  expect(await queryFirmwareProductInfo(bootloader)).toMatchObject({ bModel: MODEL });
  const progress: TransferProgress[] = [];
  const versionBeforeEnd: string[] = [];
  await transferFirmwareImage(bootloader, await shippedImage(), {
    onProgress: (step) => progress.push(step),
    // Reads the version after the last data packet but before the one that starts the program,
    // when the old version must still be there.
    onBeforeFinalize: async () => versionBeforeEnd.push((keyboard.memory() as Memory).version),
  });
  expect(progress.at(0)).toMatchObject({
    phase: "transferring",
    packetIndex: 0,
    totalPackets: 5462,
    percent: 0,
  });
  // `packetIndex` counts accepted packets here, so it is 5462 although the last data packet has
  // number 5461.
  expect(progress.at(-1)).toMatchObject({ phase: "finalizing", attempt: 1, packetIndex: 5462, percent: 100 });
  expect(versionBeforeEnd).toEqual(["3.21.08"]);
  // The transfer doesn't report whether its final packet arrived. Only the version after the
  // restart proves it.
  await pause(2000);
  expect(await queryFirmwareProductInfo(await open())).toMatchObject({ fields: { 5: "3.22.13" } });
  expect(keyboard.violations()).toEqual([]);
});

/** Sends the first ten packets, and stops before the one that starts the program. */
async function beginTransfer(device: HIDDevice, onProgress?: (progress: TransferProgress) => void) {
  const image = (await shippedImage()).subarray(0, 500);
  await transferFirmwareImage(device, image, {
    onProgress,
    // Runs only once all ten packets are accepted. The transfer awaits it before the final packet,
    // so the rejection keeps that packet from being sent and reaches the caller unchanged.
    onBeforeFinalize: () => Promise.reject(new Error("All were taken.")),
  });
}

test("a damaged packet starts the transfer again, three times at most", async () => {
  const device = await plug("bootloader");
  const restarts: string[] = [];
  const onProgress = ({ phase, attempt, maxAttempts, packetIndex }: TransferProgress) => {
    if (phase === "restarting") restarts.push(`${attempt} of ${maxAttempts}: ${packetIndex}`);
  };
  keyboard.fail("broken-packet", { after: 2 });
  // Both faults count from the same start. Packets 0 and 1 pass and 2 is refused; the second
  // attempt sends 0, 1 and 2, which makes six requests, so the seventh, packet 3, is refused.
  keyboard.fail("broken-packet", { after: 6 });
  await expect(beginTransfer(device, onProgress)).rejects.toThrow("All were taken.");
  expect(restarts).toEqual(["1 of 3: 2", "2 of 3: 3"]);
  // Refuses the first packet of each of the three attempts, which uses up the limit.
  keyboard.fail("broken-packet", { times: 3 });
  await expect(beginTransfer(device)).rejects.toMatchObject({ code: "ack-restart-limit" });
});

test("a request to start again is accepted with any packet number", async () => {
  const device = await plug("bootloader");
  keyboard.fail("lose-reply", { after: 5 });
  let replies = 0;
  device.addEventListener("inputreport", ({ reportId }) => {
    replies += 1;
    // A reply to the packet command with acknowledgement 2, start again, for packet 9, which is
    // not the one waiting.
    const data = new DataView(Uint8Array.of(0x0c, 2, 0, 9, 0).buffer);
    const request = Object.assign(new Event("inputreport"), { device, reportId, data });
    // The fifth reply belongs to packet 4. This request arrives while packet 5 waits for its lost
    // answer, and well before that wait times out.
    if (replies === 5) setTimeout(() => device.dispatchEvent(request), 10);
  });
  const attempts = new Set<number>();
  const transfer = beginTransfer(device, ({ attempt }) => attempts.add(attempt));
  await expect(transfer).rejects.toThrow("All were taken.");
  expect([...attempts]).toEqual([1, 2]);
});

test("the transfer ends although the system never confirms the last packet", async () => {
  const device = await plug("bootloader");
  // Bound before the spy replaces the method; otherwise the mock would call itself.
  const send = device.sendReport.bind(device);
  vi.spyOn(device, "sendReport").mockImplementation((id, data) => {
    // Byte 2 is the high half of the packet number. The last data packet, 5461, is 0x1555, so only
    // the final 0xffff has 0xff there. It is still sent, but its promise never settles.
    const isLast = (data as Uint8Array)[2] === 0xff;
    return isLast ? new Promise(() => void send(id, data)) : send(id, data);
  });
  await transferFirmwareImage(device, await shippedImage());
});

test("a doubled answer doesn't put the transfer one packet ahead", async () => {
  const device = await plug("bootloader");
  let replies = 0;
  const repeat = ({ reportId, data }: HIDInputReportEvent) => {
    replies += 1;
    // Copies the answer to packet 2, to be delivered while packet 3 waits. The copy raises the
    // count to 4, so it isn't repeated in turn.
    const again = Object.assign(new Event("inputreport"), { device, reportId, data });
    // The next packet has been sent by then.
    if (replies === 3) setTimeout(() => device.dispatchEvent(again));
  };
  device.addEventListener("inputreport", repeat);
  await expect(beginTransfer(device)).rejects.toThrow("All were taken.");
  expect(keyboard.violations()).toEqual([]);
});

test.each([
  ["lose-reply", "did not acknowledge the firmware packet"],
  ["refuse-update", "Unexpected firmware ACK 1."],
  ["unplug", "closed unexpectedly"],
])("%s ends a transfer, and the next one starts from the beginning", async (fault, message) => {
  const device = await plug("bootloader");
  keyboard.fail(fault, { after: 5 });
  await expect(beginTransfer(device)).rejects.toThrow(message);
  // The program has been erased, so the keyboard comes back in its bootloader however it is plugged in.
  const back = fault === "unplug" ? await plug("") : device;
  // Passes only if all ten packets are accepted from packet 0 on, as a new call keeps nothing of
  // the failed one.
  await expect(beginTransfer(back)).rejects.toThrow("All were taken.");
});

// The restart sends two requests: the handshake, after 0, and the restart command, after 1. A
// refusal is tested only for the second, because the handshake accepts any acknowledgement.
test.each([
  ["lose-reply", 0, "app-handshake-timeout"],
  ["refuse-write", 0, "app-handshake-write-failed"],
  ["lose-reply", 1, "bootloader-entry-timeout"],
  ["refuse-write", 1, "bootloader-entry-write-failed"],
  ["refuse-update", 1, "bootloader-entry-rejected"],
])("%s at request %i of the restart", async (fault, after, code) => {
  const device = await plug("");
  keyboard.fail(fault, { after });
  await expect(enterFirmwareBootloader(device)).rejects.toMatchObject({ code });
});

// The 300,000 bytes make exactly 6000 packets of 50, so only the size is wrong there, whereas 52
// bytes leave 2 over.
test.each([
  ["an empty file", 0, "empty-image"],
  ["a file that ends within a record", 52, "invalid-transport-record"],
  ["more than the keyboard holds", 300_000, "app-region-overflow"],
])("%s is refused as an image", (_name, bytes, code) => {
  expect(() => prepareFirmwareTransferImage(new Uint8Array(bytes))).toThrow(
    expect.objectContaining({ code }),
  );
});
