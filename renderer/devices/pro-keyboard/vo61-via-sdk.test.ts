/*
 * Runs the VIA manager against a simulated keyboard, with most attention to what happens when a
 * light is changed and the connection fails. A new light is applied first and saved afterwards, so
 * the tests compare what is read at once with what remains after plugging in again. Others cover
 * the refusals, which must not reach the keyboard.
 */
import { expect, test } from "vitest";
import { timerClock } from "../../../simulator/clock";
import { passTimeAtOnce } from "../../../simulator/test/time";
import { plugAndOpen, simulatedDesk } from "../test/keyboards";
import { vo61ViaWriteLayers } from "./vo61-via-layers";
import type { HIDManager } from "./vo61-via-sdk";

passTimeAtOnce();

/**
 * Each call makes its own desk. Tests that plug the same keyboard in again keep one desk instead,
 * because its memory lives there.
 */
function open(firmware?: string) {
  const bench = simulatedDesk(timerClock());
  return plugAndOpen<HIDManager>(bench, "VO61PRO", firmware ? { firmware } : {});
}

test("a keyboard on an older protocol is refused", async () => {
  // Protocol 12 is the lowest accepted: 11 fails while the device is being opened, and 13 works.
  await expect(open("11")).rejects.toThrow("VO61PRO reports VIA 11; protocol 12 or newer is required.");
  expect((await open("13")).manager.protocolVersion).toBe(13);
});

test("functions without a command are refused with the reason", async () => {
  const { keyboard, manager } = await open();
  const before = keyboard.exchanges;
  // Key 16 is in the layout and key 3 is not. Writing both must fail as a whole, without key 16
  // being sent.
  const known = { index: 16, type: 0, code1: 0, code2: 4, code3: 0 };
  const refusals: [Promise<unknown>, string][] = [
    [manager.updateSettings(), "VO61PRO settings are controlled by its physical Fn layer."],
    [manager.setAutoSleepTime(), "VO61PRO does not expose software sleep settings over VIA."],
    [manager.resetKeyboard(), "VO61PRO factory reset is available from its physical Fn shortcut."],
    [manager.writeKeyColors(), "VO61PRO does not expose writable per-key colors."],
    [manager.writeKeyMap([known, { ...known, index: 3 }]), "VO61PRO key 3 is outside the layout."],
    [manager.writeMacroData(new Uint8Array(339)), "VO61 Pro macro data exceeds 338 bytes."],
  ];
  for (const [refused, message] of refusals) await expect(refused).rejects.toThrow(message);
  // The refusals above come from the manager alone. The unknown command below is the one that is
  // sent to the keyboard.
  expect(keyboard.exchanges).toBe(before);
  await expect(manager.exchange([0x33])).rejects.toThrow("VO61PRO does not support VIA command 0x33.");
});

test("the edge light goes out without losing its colors, within its own range", async () => {
  const { keyboard, manager } = await open();
  // Brightness 255 and speed 9 are above this light's range and come back as 200 and 4. Hue 40 has
  // to survive although the light is off.
  const light = { ...(await manager.readKnobLighting()), mode: 4, brightness: 255, speed: 9, hue: 40 };
  await manager.writeKnobLighting({ ...light, enabled: false });
  expect(await manager.readKnobLighting()).toEqual({
    ...light,
    ...{ enabled: false, mode: 0, brightness: 200, speed: 4, colorMode: 0 },
  });
  expect(keyboard.violations()).toEqual([]);
});

test("a light keeps its former settings if the keyboard is unplugged before the new ones are saved", async () => {
  const bench = simulatedDesk(timerClock());
  const first = await plugAndOpen<HIDManager>(bench, "VO61PRO");
  const light = await first.manager.readLighting();
  // The connection breaks after three more exchanges, when the new light has been sent but not yet
  // saved.
  first.keyboard.fail("unplug", { after: 3 });
  await expect(first.manager.writeLighting({ ...light, mode: 5, brightness: 1 })).rejects.toThrow(
    "disconnected",
  );
  const second = await plugAndOpen<HIDManager>(bench, "VO61PRO");
  expect(await second.manager.readLighting()).toEqual(light);
});

// Each run loses the reply to a different command, so the failure falls once on each of five steps
// of the write.
test.each([0, 1, 2, 3, 4])(
  "if command %i of a light gets no answer, the keyboard keeps the light that is read afterwards",
  async (after) => {
    const bench = simulatedDesk(timerClock());
    const { manager, keyboard } = await plugAndOpen<HIDManager>(bench, "VO61PRO");
    const light = await manager.readLighting();
    keyboard.fail("lose-reply", { after });
    await expect(manager.writeLighting({ ...light, mode: 5, brightness: 1 })).rejects.toThrow(
      "did not answer",
    );
    // The write was reported as failed, yet the new effect shows. What this read returns must also
    // be what the keyboard has after it is plugged in again.
    const read = await manager.readLighting();
    expect(read.mode).toBe(5);
    keyboard.unplug();
    expect(await (await plugAndOpen<HIDManager>(bench, "VO61PRO")).manager.readLighting()).toEqual(read);
  },
);

test("a light that is being written when the session ends is saved", async () => {
  const { manager, keyboard } = await open();
  const light = await manager.readLighting();
  const written = manager.writeLighting({ ...light, mode: 5 });
  // Gives the write one turn to begin before the session is closed.
  await Promise.resolve();
  await manager.close();
  await written;
  // The manager is closed by now, so the effect is looked up in the simulator's memory.
  expect((keyboard.memory() as { lights: Record<number, Record<number, number[]>> }).lights[3]?.[2]).toEqual([
    5,
  ]);
});

test("a layer is written for Windows and macOS", () => {
  // Layer 1 is rounded down to 0 and layer 3 to 2, so both members of a pair give the same two
  // layers.
  expect([0, 1, 2, 3].map(vo61ViaWriteLayers)).toEqual([
    [0, 1],
    [0, 1],
    [2, 3],
    [2, 3],
  ]);
});
