/*
 * Disturbs a simulated mouse and checks that the session recovers or fails with the right message.
 * Faults strike by counting exchanges, so the number to let pass picks the command that is hit.
 * The first tests cover lost, late, wrong or refused replies, unplugging, and a change of mouse
 * while commands are waiting. The later ones cover which device is opened, and what happens when
 * none can be. Where a change is disturbed, the simulated memory is compared as well as the
 * session's own view.
 */
import { expect, test } from "vitest";
import type { FaultOptions } from "../../../../simulator/faults";
import type { Models, PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { GarrowFirmware } from "../../../../simulator/mice/garrow";
import { PB318_MODEL_KEY } from "../../../registry/usb-identities";
import { pause } from "../../hid/pause";
import type { ConnectOptions } from "../mouse-session";
import { PB318_SPEC } from "../pb318";
import { deskWith, disguised } from "../test/desk";
import { createTormakMouseSession, type TormakMouseSession } from "./session";

/**
 * Number of exchanges before the version is read: handshake, link and base flash. On the cable, the profile comes next.
 */
const VERSION = 28;
const PROFILE = 29;

function desk(options: PlugOptions & { models?: Models } = {}) {
  return deskWith(
    PB318_MODEL_KEY,
    (navigatorRef) => createTormakMouseSession({ spec: PB318_SPEC, navigatorRef }),
    options,
  );
}

async function connected(options?: PlugOptions) {
  const table = await desk(options);
  // The settings read fills lastSettings and uses up the exchanges of starting, so that a fault
  // armed later counts from the test's own first command.
  await table.session.connect({ request: false });
  await table.session.readSettings();
  return table;
}

function debounce(mouse: DeviceHandle): number | undefined {
  // Looks into the first profile's memory past the session, so a write that took effect counts
  // even if its reply was lost.
  return (mouse.firmware as GarrowFirmware).memory().stores[0]?.[0xa9];
}

/** Each fault disturbs the change of the press debounce from 8 to 4 ms. */
test.each<[string, FaultOptions, outcome: string, kept: number]>([
  ["lose-request", { times: 4 }, "done", 4],
  ["lose-reply", { times: 4 }, "done", 4],
  ["lose-reply", { after: 1, times: 4 }, "done", 4],
  ["lose-request", { times: 5 }, "Mouse command 0x07 timed out.", 8],
  ["lose-reply", { after: 1, times: 5 }, "Mouse command 0x08 timed out.", 4],
  ["late-reply", { delay: 250 }, "done", 4],
  ["late-reply", { delay: 1300, times: 5 }, "Mouse command 0x07 timed out.", 4],
  ["double-reply", { times: 2 }, "done", 4],
  ["bad-sum", {}, "done", 4],
  ["long-reply", { after: 1 }, "done", 4],
  ["other-address", { after: 1 }, "done", 4],
  ["status-first", { times: 2 }, "done", 4],
  ["refuse-write", { times: 4 }, "done", 4],
  ["ignore-write", {}, "EEPROM readback failed at 0x00a9.", 8],
  ["unknown", {}, "The connected mouse does not support command 0x07.", 8],
  ["unplug", {}, "The mouse disconnected while a command was pending.", 8],
  ["unplug", { after: 1 }, "The mouse disconnected while a command was pending.", 4],
])("%s %o: %s", async (fault, options, outcome, kept) => {
  const { session, mouse } = await connected();
  // The change is a write (0x07) followed by a readback (0x08), so `after: 1` hits the readback.
  // Four disturbed attempts are made good by a fifth; with five, the command times out. By then
  // the mouse may already hold the new value: lost requests leave 8, but late replies or a lost
  // readback leave 4.
  mouse.fail(fault, options);
  const result = await session.setDebounce("press", 4).then(
    () => "done",
    (error) => error.message,
  );
  expect([result, debounce(mouse)]).toEqual([outcome, kept]);
  if (fault === "unplug") return;
  // In every case, the next command gets its own reply.
  expect((await session.readSettings()).buttons.debouncePress).toBe(kept);
});

test.each<[string, number, (session: TormakMouseSession) => unknown, unknown]>([
  ["unknown", VERSION, (session) => session.lastSettings?.version.device, "—"],
  ["unknown", PROFILE, (session) => session.lastSettings?.hardwareProfile, null],
])("a settings read succeeds in spite of %s at exchange %i", async (fault, after, read, expected) => {
  const { session, mouse } = await desk();
  await session.connect({ request: false });
  // Armed before the first settings read, so that the 28 or 29 exchanges let pass are those of
  // this read.
  mouse.fail(fault, { after });
  await session.readSettings();
  expect(read(session)).toBe(expected);
});

test("the settings can be read in spite of a damaged macro and a battery that doesn't answer", async () => {
  const { session, mouse } = await connected({ link: "receiver" });
  await session.setMacro(3, { name: "x", contexts: [{ status: 0, type: 1, value: 4, delay: 10 }] });
  // Macros take 384 bytes a button. Byte 33 is the low byte of the first context's value, here
  // changed from 4 to 5, so the checksum no longer fits and the macro is read as null.
  await session.writeEeprom(0x300 + 3 * 384 + 33, [5]);
  await session.setButtonAssignment(3, { type: 6, param: 1 });
  // The macro takes two exchanges at a time, alternating with the battery's.
  mouse.fail("lose-reply", { after: VERSION + 1, times: 5 });
  // Five lost replies use up the attempts at the battery level, which falls back to null, while
  // the other settings still arrive.
  const { battery, buttons, version } = await session.readSettings();
  expect([battery.level, buttons.macros[3], buttons.debouncePress, version.device]).toEqual([
    null,
    null,
    8,
    "v5.14",
  ]);
});

test("unplugging the mouse ends a command at once, without another attempt", async () => {
  const { session, mouse, events } = await connected();
  mouse.fail("lose-reply", { times: 9 });
  const before = performance.now();
  // The expectation is attached before the unplugging, or the rejection could go unhandled for a
  // moment.
  const pending = expect(session.readVersion()).rejects.toThrow(
    "The mouse disconnected while a command was pending.",
  );
  // This command is still waiting behind the first one and has to be rejected too.
  const waiting = expect(session.readProfile()).rejects.toThrow("The mouse disconnected");
  mouse.unplug();
  await Promise.all([pending, waiting]);
  expect(performance.now() - before).toBeLessThan(100);
  await pause(5);
  expect(events.at(-1)).toBe("disconnect");
  expect([session.connected, session.descriptor(), session.lastSettings]).toEqual([false, null, null]);
  await expect(session.readVersion()).rejects.toThrow("Connect OV GARROW PRO before changing settings.");
});

test("commands for one mouse never reach the next one", async () => {
  const { session, mouse, bench } = await connected();
  const second = await bench.plug(PB318_MODEL_KEY, { granted: true });
  const target = (await bench.hid.getDevices()).at(-1);
  if (!target) throw new Error("The second mouse isn't there.");
  // 70 contexts of 5 bytes, with name, count and checksum, fill 383 of the slot's 384 bytes, so
  // the write is still under way after 20 exchanges.
  const contexts = Array(70).fill({ status: 0, type: 1, value: 4, delay: 10 });
  const expectRefused = (change: Promise<unknown>) =>
    expect(change).rejects.toThrow("The mouse disconnected while a command was pending.");
  const refused = [
    expectRefused(session.setMacro(3, { name: "long", contexts })),
    expectRefused(session.readSettings()),
  ];
  const started = mouse.exchanges;
  while (mouse.exchanges < started + 20) await pause(1);
  // Queued last, the reset would do the most harm if it were passed on to the second mouse.
  refused.push(expectRefused(session.factoryReset()));
  await session.open(target);
  await Promise.all(refused);
  expect(second.exchanges).toBe(0);
  await session.readSettings();
});

test("the pointer interface leads to the configuration interface, if that is allowed", async () => {
  const { session, bench } = await desk({ link: "receiver" });
  const [pointer] = await bench.hid.getDevices();
  const opened = await session.connect({ device: pointer ?? null });
  // The device returned isn't the pointer interface that was passed in: its output report marks it
  // as the configuration interface.
  expect(opened?.collections[0]?.outputReports).toHaveLength(1);

  const half = await desk({
    models: disguised(PB318_MODEL_KEY, ({ id }) => id === "pointer" && {}),
  });
  half.bench.choose(PB318_MODEL_KEY);
  await expect(half.session.connect()).rejects.toThrow(
    "The mouse permission did not include its report 0x08 configuration interface.",
  );
});

test("of two mice, the one that the user picks is opened, or else one that no other program holds", async () => {
  const { session, mouse: held, bench } = await desk();
  const free = await bench.plug(PB318_MODEL_KEY, { granted: true, link: "receiver" });
  const opened = async (options?: ConnectOptions) => {
    const { productName } = (await session.connect(options)) ?? {};
    // Closes the session again, so that the next choice starts without an open device.
    await session.disconnect();
    return productName;
  };
  bench.choose(free);
  expect(await opened()).toBe("2.4G 8K Receiver");
  expect(await opened({ request: false })).toBe("OV GARROW PRO");

  held.fail("refuse-open", { times: 9 });
  expect(await opened({ request: false })).toBe("2.4G 8K Receiver");
  // The user's choice is binding: if it can't be opened, the free mouse isn't taken instead, as it
  // is without a request.
  bench.choose(held);
  await expect(session.connect()).rejects.toThrow("could not be opened. Close any other");
});

test("connecting fails if no device was chosen or approved, without WebHID, and if the device is in use", async () => {
  const { session, mouse, bench } = await desk();
  bench.choose(null);
  // Leaving the picker without a choice is no error, so the result is null instead of a rejection.
  expect(await session.connect()).toBeNull();
  mouse.unplug();
  expect(await session.connect({ request: false })).toBeNull();
  await expect(createTormakMouseSession({ spec: PB318_SPEC, navigatorRef: {} }).connect()).rejects.toThrow(
    "WebHID is unavailable in this browser.",
  );
  (await bench.plug(PB318_MODEL_KEY)).fail("refuse-open");
  await expect(session.connect({ request: false })).rejects.toThrow("could not be opened. Close any other");
  expect(session.connected).toBe(false);
  await session.disconnect();
  expect(await session.connect({ request: false })).toBeTruthy();
});
