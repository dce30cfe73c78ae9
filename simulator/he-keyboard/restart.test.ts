/*
 * Tests what happens when the keyboard leaves the bus and returns: after a change of its USB mode,
 * through the bootloader, and after unplugging or a page reload. Each test sends raw hexadecimal
 * requests through a `Desk` and recognizes the returned keyboard by its product id. After a
 * restart, `desk.open()` must run before the next request, because the old device object stays
 * closed.
 */
import { expect, test, vi } from "vitest";
import { memoryStore } from "../store";
import { Desk, passTimeAtOnce, pause } from "./test/desk";

const LARGE = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

passTimeAtOnce();

/**
 * Skips 5 bytes (10 hexadecimal digits) in front of the text, then the first four fields between
 * commas. "VO61HE,US,HE,A,VO61USQMJDLHEARGB,3.99.01" becomes "VO61USQMJDLHEARGB 3.99.01".
 */
const identity = async (desk: Desk) => {
  const [page = ""] = await desk.ask("0d");
  return Buffer.from(page.slice(10), "hex").toString().split(",").slice(4).join(" ");
};

test("each USB mode has its own product id, and the keyboard restarts even if its mode stays the same", async () => {
  const desk = await Desk.with(LARGE);
  const modes = [
    ["01", 0xc366],
    ["01", 0xc366],
    ["02", 0xc367],
    ["00", 0xc365],
  ] as const;
  for (const [mode, productId] of modes) {
    const { device } = desk;
    const start = performance.now();
    expect(await desk.ask(`02 00 0000 01 ${mode} | 01 01`)).toEqual(["02|0101"]);
    // The answer has to arrive before the keyboard disconnects, so the device is still open here.
    expect(device.opened).toBe(true);
    await vi.waitFor(() => expect(device.opened).toBe(false));
    await desk.open();
    expect(performance.now() - start).toBeGreaterThan(1000);
    expect([desk.device.productId, desk.device === device]).toEqual([productId, false]);
  }
});

// The columns are the fault, whether the device is still open after two seconds, and the product
// id found at the end. With "late-return", no device is listed at first, and it takes another 150
// seconds until the new mode shows up.
test.each([
  ["ignore-write", true, 0xc365],
  ["wrong-mode", false, 0xc365],
  ["late-return", false, 0xc366],
])("fault during a change of the USB mode: %s", async (fault, stays, productId) => {
  const desk = await Desk.with(LARGE);
  desk.keyboard.fail(fault);
  expect(await desk.ask("02 00 0000 01 01 | 01 01")).toEqual(["02|0101"]);
  await pause(2000);
  expect(desk.device.opened).toBe(stays);
  if (fault === "late-return") {
    expect(await desk.bench.hid.getDevices()).toEqual([]);
    await pause(150_000);
  }
  expect((await desk.bench.hid.getDevices())[0]?.productId).toBe(productId);
});

test("the bootloader receives a program in packets and starts it with factory settings", async () => {
  const desk = await Desk.with(ALUMINIUM, { firmware: PLASTIC_FIRMWARE });
  await desk.ask("04 00 0000 01 08 | 01 01");
  expect(await desk.ask("0b")).toEqual(["0b03"]);
  await vi.waitFor(() => expect(desk.device.opened).toBe(false));
  await desk.open();
  expect([desk.device.productId, await identity(desk)]).toEqual([0x2f00, "DT61USQMHMHEARGB 3.22.04"]);

  const packets = transfer("VO61HE,US,HE,A,VO61USQMJDLHEARGB,3.99.01");
  // The length counts the two additional bytes: a full packet has 50 (hexadecimal 32), and the
  // last one, number 5461, has 16 + 2 = 18 (hexadecimal 12).
  const send = (packet: number, data = packets[packet] ?? "") =>
    desk.ask(`0c 00 ${packet.toString(16).padStart(4, "0")} ${(data.length / 2).toString(16)} ${data}`);
  expect(await send(0)).toEqual(["0c"]);
  expect(await send(2)).toEqual(["0c020002"]);
  // Replaces the last byte, 200, with 0, which isn't allowed in a full packet. The refusal
  // discards what was received, so the transfer below starts at packet 0 again.
  expect(await send(0, `${packets[0]?.slice(0, -2)}00`)).toEqual(["0c02"]);
  expect(packets).toHaveLength(5462);
  // `Desk` cuts off zeros at the end, so the answer to packet 0 is just "0c", while packet 1 gives
  // "0c000001".
  for (const packet of packets.keys()) expect((await send(packet))[0]?.slice(0, 4)).toMatch(/^0c(00)?$/);
  expect(await desk.ask("0c 00 ffff 32")).toEqual([]);
  await vi.waitFor(() => expect(desk.device.opened).toBe(false));
  await desk.open();
  expect(await identity(desk)).toBe("VO61USQMJDLHEARGB 3.99.01");
  expect(desk.keyboard.memory()).toMatchObject({ pollRate: 1, usbMode: "keyboard" });
  expect(desk.keyboard.violations()).toEqual([]);
});

test("unplugging ends the bootloader unless an update has begun, but a reload doesn't", async () => {
  const store = memoryStore();
  const desk = await Desk.with(LARGE, { firmware: "3.21.08 bootloader" }, { store });
  const productIds = [desk.device.productId];
  desk.bench.save();
  // A second desk with the same store stands for the reloaded page.
  const reloaded = new Desk({ store });
  reloaded.bench.restore();
  await reloaded.open();
  productIds.push(reloaded.device.productId);
  const [keyboard] = reloaded.bench.devices();
  keyboard?.unplug();
  await reloaded.plug(LARGE, { firmware: "3.21.08" });
  productIds.push(reloaded.device.productId);
  expect(await identity(reloaded)).toBe("VE75VIRADU 3.21.08");

  reloaded.keyboard.unplug();
  await reloaded.plug(LARGE, { firmware: "3.21.08 bootloader" });
  // A single accepted packet is enough to begin the update, so the keyboard must return in the
  // bootloader although it is plugged in with a normal version.
  await reloaded.ask(`0c 00 0000 32 ${transfer("")[0]}`);
  reloaded.keyboard.unplug();
  await reloaded.plug(LARGE, { firmware: "3.21.08" });
  productIds.push(reloaded.device.productId);
  expect(productIds).toEqual([0x2f00, 0x2f00, 0xc365, 0x2f00]);
});

/**
 * Returns the packets that transfer a program with this text. They are inverted, and each ends with two
 * additional bytes.
 */
function transfer(text: string): string[] {
  const region = Buffer.alloc(0x40000);
  region.write(text, 0x1234);
  return Array.from({ length: Math.ceil(region.length / 48) }, (_, packet) => {
    const record = region.subarray(packet * 48, (packet + 1) * 48).map((byte) => byte ^ 0xff);
    return Buffer.concat([record, Buffer.from(record.length === 48 ? [1, 200] : [0, 0])]).toString("hex");
  });
}
