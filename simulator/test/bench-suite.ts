/*
 * Registers tests that drive simulated WebHID devices from both ends: through the page's calls on
 * `bench.hid`, and through the handle from `bench.plug`, which can unplug, press and fail. They
 * are registered when a test file calls `testBench`. Tests that need a bench make their own, so
 * state passes between benches only in the reload test, through a shared store.
 */
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { Bench, type BenchOptions } from "../bench";
import { steadyClock, timerClock } from "../clock";
import type { DeviceHandle } from "../handle";
import { memoryStore } from "../store";
import { DIM, DIM_SLOWLY, LAMP, LAMPS, READ, SERVICE } from "./lamp";

const anyLamp = { filters: [{ vendorId: LAMP.vendorId }] };

function lampBench(options: Partial<BenchOptions> = {}): Bench {
  return new Bench({ models: LAMPS, ...options });
}

/**
 * A lamp shows up as two HID devices, first the dial and then the light, so the second is taken.
 * In service it has only one, and this throws.
 */
async function openLamp(bench: Bench): Promise<HIDDevice> {
  const [, device] = await bench.hid.getDevices();
  if (!device) throw new Error("The lamp isn't allowed.");
  await device.open();
  return device;
}

/**
 * Listening starts with the call, not when the promise is awaited. `data` can be a view into a
 * larger buffer, so its offset and length are needed to leave out other bytes. Without a report,
 * the promise stays pending.
 */
function nextReport(device: HIDDevice): Promise<number[]> {
  return new Promise((resolve) => {
    const listener = ({ data }: HIDInputReportEvent) =>
      resolve([...new Uint8Array(data.buffer, data.byteOffset, data.byteLength)]);
    device.addEventListener("inputreport", listener, { once: true });
  });
}

async function exchange(device: HIDDevice, ...bytes: number[]): Promise<number[]> {
  // Listening has to start before sending, or a reply that comes before `sendReport` resolves
  // would be missed.
  const reply = nextReport(device);
  await device.sendReport(1, Uint8Array.from(bytes));
  return reply;
}

/**
 * Returns a live array that later events extend. Plugging in one permitted lamp adds two entries,
 * one for each HID device.
 */
function connections(bench: Bench): string[] {
  const log: string[] = [];
  for (const type of ["connect", "disconnect"] as const) {
    bench.hid.addEventListener(type, ({ device }) => {
      log.push(`${type} ${device.productId}`);
    });
  }
  return log;
}

/**
 * Repeats a measurement until nothing else on this computer slows it down. Code that is slow itself never
 * gets below the limit.
 */
async function untilUndisturbed(measure: () => Promise<number>, limit: number): Promise<number[]> {
  const times: number[] = [];
  // `push` returns the new length, so subtracting 1 gives the index of the time just measured. The
  // slower times stay in the array, and callers check its minimum against a lower bound.
  await expect.poll(async () => times[times.push(await measure()) - 1], { interval: 0 }).toBeLessThan(limit);
  return times;
}

/** Tests the bench. They run in Node.js and in a page, because it has to work the same in both. */
export function testBench(): void {
  test("an exchange takes a millisecond", async () => {
    const bench = lampBench();
    await bench.plug("LAMP", { granted: true });
    const device = await openLamp(bench);
    const exchangeTime = async () => {
      const start = performance.now();
      for (let count = 0; count < 5; count += 1) await exchange(device, READ);
      return (performance.now() - start) / 5;
    };
    // The best average has to be below 1.25 ms, but none may be 0.95 ms or less, so a bench that
    // answers at once fails too.
    const times = await untilUndisturbed(exchangeTime, 1.25);
    expect(Math.min(...times)).toBeGreaterThan(0.95);
  });

  test("a device can send a thousand samples a second", async () => {
    const clock = steadyClock();
    const samplingTime = async () => {
      const start = performance.now();
      await new Promise<void>((resolve) => {
        // Each sample is scheduled from the one before, so delays add up. The limit of 330 ms for
        // 300 steps leaves 0.1 ms of lateness per step.
        const sample = (left: number) => {
          if (left === 0) resolve();
          else clock.after(1, () => sample(left - 1));
        };
        sample(300);
      });
      return performance.now() - start;
    };
    const times = await untilUndisturbed(samplingTime, 330);
    expect(Math.min(...times)).toBeGreaterThan(299);
  });

  test("the page's data is copied, and answers are views into larger buffers", async () => {
    const bench = lampBench();
    const lamp = await bench.plug("LAMP", { granted: true });
    const device = await openLamp(bench);
    const buffer = Uint8Array.of(9, DIM, 70, 9);
    const reply = nextReport(device);
    // The two middle bytes are sent, and the buffer is cleared before the promise is awaited. If
    // the bench read the data only later, the reply would be 0, 0 instead of DIM, 70.
    const sent = device.sendReport(1, buffer.subarray(1, 3));
    buffer.fill(0);
    await sent;
    expect(await reply).toEqual([DIM, 70]);
    await device.sendFeatureReport(2, Uint8Array.of(1, 2, 3));
    const feature = await device.receiveFeatureReport(2);
    // The answer starts with the report id: 2, 1, 2, 3. Without `keepsFeatureId`, only the 3 color
    // bytes remain.
    expect([feature.byteLength, feature.getUint8(0), feature.getUint8(3)]).toEqual([4, 2, 3]);
    expect(feature.byteOffset).toBeGreaterThan(0);
    bench.traits.keepsFeatureId = false;
    expect((await device.receiveFeatureReport(2)).byteLength).toBe(3);
    expect(lamp.memory()).toEqual({ brightness: 70, color: Uint8Array.of(1, 2, 3) });
    expect(lamp.exchanges).toBe(2);
  });

  test("a page may use a chosen device until it forgets it, also after the device was plugged in again", async () => {
    const bench = lampBench();
    const log = connections(bench);
    const lamp = await bench.plug("LAMP");
    expect(await bench.hid.getDevices()).toEqual([]);

    bench.choose("LAMP");
    // This filter fits only the light, yet the permission covers the dial too, so two devices are
    // allowed afterwards. Granting it fires no connect event.
    const filters = [{ vendorId: LAMP.vendorId, usagePage: 0xff00 }];
    const [chosen] = await bench.hid.requestDevice({ filters });
    const allowed = await bench.hid.getDevices();
    expect(allowed).toHaveLength(2);
    expect(allowed[1]).toBe(chosen);
    expect(log).toEqual([]);

    lamp.unplug();
    const again = await bench.plug("LAMP");
    expect(log).toEqual(["disconnect 1", "disconnect 1", "connect 1", "connect 1"]);
    const device = await openLamp(bench);
    expect(device).not.toBe(chosen);
    await expect(chosen?.open()).rejects.toThrow("Failed to open the device.");

    // The permission doesn't extend to a second lamp with the same ids while the first is plugged
    // in, so the count stays at 2.
    const second = await bench.plug("LAMP");
    expect(await bench.hid.getDevices()).toHaveLength(2);
    second.unplug();

    await device.forget();
    expect(await bench.hid.getDevices()).toEqual([]);
    again.unplug();
    await bench.plug("LAMP");
    expect(log).toHaveLength(4);
  });

  test("a device that returns under another product id needs a new permission", async () => {
    const bench = lampBench();
    await bench.plug("LAMP", { granted: true });
    const log = connections(bench);
    const device = await openLamp(bench);
    expect(await exchange(device, SERVICE)).toEqual([SERVICE, 0]);

    bench.choose("LAMP");
    const filters = [{ vendorId: LAMP.vendorId, productId: LAMP.serviceId }];
    // The lamp restarts 2 ms after its reply, so this request begins before product 2 is there and
    // has to wait for it.
    const [inService] = await bench.hid.requestDevice({ filters });
    expect(log).toEqual(["disconnect 1", "disconnect 1"]);
    expect(device.opened).toBe(false);
    if (!inService) throw new Error("Nothing was chosen.");
    await inService.open();
    await expect(inService.receiveFeatureReport(2)).rejects.toThrow("Failed to receive the feature report.");
    await exchange(inService, SERVICE);
    // The permission for product 1 still holds, so its return is announced without another choice.
    // The restart ends some milliseconds after the reply, so the log has to be polled.
    await vi.waitFor(() => expect(log.slice(2)).toEqual(["disconnect 2", "connect 1", "connect 1"]));
  });

  test("the chooser is closed, opened without a gesture, or gets invalid filters", async () => {
    const gesture = { active: true };
    const bench = lampBench({ hasGesture: () => gesture.active });
    await bench.plug("LAMP");
    const request = bench.hid.requestDevice(anyLamp);
    bench.choose(null);
    expect(await request).toEqual([]);
    bench.traits.closedChooserFails = true;
    bench.choose(null);
    await expect(bench.hid.requestDevice(anyLamp)).rejects.toMatchObject({ name: "NotFoundError" });
    await expect(bench.hid.requestDevice({ filters: [{ productId: 1 }] })).rejects.toThrow(TypeError);
    // This comes last because the gesture stays off, and the requests above need one.
    gesture.active = false;
    await expect(bench.hid.requestDevice(anyLamp)).rejects.toMatchObject({ name: "SecurityError" });
  });

  test("a device refuses the same calls as a real one", async () => {
    const bench = lampBench();
    const lamp = await bench.plug("LAMP", { granted: true });
    const [dial, device] = await bench.hid.getDevices();
    if (!device || !dial) throw new Error("The lamp isn't allowed.");
    const byte = Uint8Array.of(1);
    await expect(device.sendReport(1, byte)).rejects.toThrow("The device must be opened first.");
    const opening = device.open();
    await expect(device.open()).rejects.toThrow("An operation that changes the device state is in progress.");
    await opening;
    await expect(device.open()).rejects.toThrow("The device is already open.");
    await expect(device.sendReport(7, byte)).rejects.toThrow("Failed to write the report.");
    await expect(device.sendReport(1, new Uint8Array(5))).rejects.toThrow("Failed to write the report.");
    await dial.open();
    await expect(dial.receiveFeatureReport(2)).rejects.toThrow("Failed to receive the feature report.");
    const turned = nextReport(dial);
    lamp.press("dial", 3);
    expect(await turned).toEqual([3]);
    await device.close();
    await device.close();
    await device.open();
    // The lamp is unplugged before this is awaited, while the report is still on its way.
    const pending = device.sendReport(1, byte);
    lamp.unplug();
    await expect(pending).rejects.toMatchObject({ name: "NetworkError" });
    expect(device.opened).toBe(false);
  });

  describe("faults", () => {
    // Each row holds a fault, an action and its outcome, starting from brightness 50. A lost
    // request leaves 50 and a lost reply leaves 1, though the page sees silence both times.
    // `ignore-write` sends the usual reply but keeps 50, even when the lamp would dim 5 ms later.
    // `flicker` comes from the lamp itself, which confirms 1 but stores 0.
    const faults: [string, (device: HIDDevice, lamp: DeviceHandle) => Promise<unknown>, unknown][] = [
      [
        "refuse-write",
        (device) => exchange(device, DIM, 1).catch(String),
        "NotAllowedError: Failed to execute 'sendReport' on 'HIDDevice': Failed to write the report.",
      ],
      ["lose-request", (device) => silence(device, DIM, 1), [true, 50]],
      ["lose-reply", (device) => silence(device, DIM, 1), [true, 1]],
      [
        "ignore-write",
        async (device) => [await exchange(device, DIM, 1), await exchange(device, READ)],
        [
          [DIM, 1],
          [READ, 50],
        ],
      ],
      [
        "ignore-write",
        async (device) => [await exchange(device, DIM_SLOWLY, 1), await exchange(device, READ)],
        [
          [DIM_SLOWLY, 1],
          [READ, 50],
        ],
      ],
      [
        "flicker",
        async (device) => [await exchange(device, DIM, 1), await exchange(device, READ)],
        [
          [DIM, 1],
          [READ, 0],
        ],
      ],
      [
        "double-reply",
        async (device) => [await exchange(device, DIM, 1), await nextReport(device)],
        [
          [DIM, 1],
          [DIM, 1],
        ],
      ],
      [
        "unplug",
        (device) => exchange(device, DIM, 1).catch(({ name }) => [name, device.opened]),
        ["NetworkError", false],
      ],
    ];

    // Returns true if no reply came within 20 ms, together with the brightness that a READ then
    // gives. The unanswered `exchange` is still listening and gets that reply too, but the race is
    // already decided.
    async function silence(device: HIDDevice, ...bytes: number[]): Promise<unknown> {
      const pause = new Promise<boolean>((resolve) => setTimeout(() => resolve(true), 20));
      const silent = await Promise.race([exchange(device, ...bytes), pause]);
      return [silent, (await exchange(device, READ))[1]];
    }

    test.each(faults)("%s", async (fault, act, outcome) => {
      const bench = lampBench();
      const lamp = await bench.plug("LAMP", { granted: true });
      const device = await openLamp(bench);
      // With `after: 1` one exchange passes, so the READ below succeeds and the fault strikes what
      // `act` sends.
      lamp.fail(fault, { after: 1 });
      expect(await exchange(device, READ)).toEqual([READ, 50]);
      expect(await act(device, lamp)).toEqual(outcome);
    });

    test("refuse-open, and an unknown fault", async () => {
      const bench = lampBench();
      const lamp = await bench.plug("LAMP", { granted: true });
      lamp.fail("refuse-open");
      await expect(openLamp(bench)).rejects.toThrow("Failed to open the device.");
      // The fault is used up by one attempt, so this one succeeds.
      await openLamp(bench);
      expect(() => lamp.fail("melt")).toThrow('Desk lamp has no fault "melt".');
    });
  });

  test("devices stay plugged in and keep their settings after a reload, until they are reset", async () => {
    const store = memoryStore();
    const bench = lampBench({ store });
    expect(bench.restore()).toBe(false);
    await bench.plug("LAMP", { granted: true });
    await exchange(await openLamp(bench), DIM, 7);
    bench.save();

    // A second bench on the same store plays the reloaded page. Its listener is added before
    // `restore` so that it would hear a connect event.
    const reloaded = lampBench({ store });
    const heard = vi.fn();
    reloaded.hid.addEventListener("connect", heard);
    expect(reloaded.restore()).toBe(true);
    expect(reloaded.devices().map((lamp) => lamp.memory())).toMatchObject([{ brightness: 7 }]);
    expect(await exchange(await openLamp(reloaded), READ)).toEqual([READ, 7]);
    expect(heard).not.toHaveBeenCalled();
    await reloaded.reset();

    const fresh = lampBench({ store });
    expect(fresh.restore()).toBe(true);
    expect(fresh.devices()).toEqual([]);
    const lamp = await fresh.plug("LAMP");
    expect(lamp.memory()).toMatchObject({ brightness: 50 });
    expect(await fresh.hid.getDevices()).toEqual([]);
  });

  test("tests that replace the timers also control the devices", async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // Time jumps to the next timer by itself. Otherwise the awaits below would hang, as nothing
    // here advances the replaced timers.
    vi.setTimerTickMode("nextTimerAsync");
    const bench = lampBench({ clock: timerClock() });
    const lamp = await bench.plug("LAMP", { granted: true });
    const device = await openLamp(bench);
    lamp.fail("late-reply", { delay: 60_000 });
    const start = performance.now();
    await exchange(device, READ);
    // This is the delay of 60,000 ms plus 1 ms for the exchange. A precision of -1 accepts
    // differences below 5 ms.
    expect(performance.now() - start).toBeCloseTo(60_001, -1);
  });
}
