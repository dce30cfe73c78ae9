/*
 * Compares the bytes that keyboard managers send with expected reports, written in hex. A row
 * names a model, an action on its manager and the first reports that the action should cause. The
 * test opens a simulated keyboard, records what goes through sendReport while the action runs, and
 * compares the start of that list.
 */
import { expect, test, vi } from "vitest";
import { timerClock } from "../../simulator/clock";
import { passTimeAtOnce } from "../../simulator/test/time";
import type { MechanicalManager } from "./mechanical-manager";
import { plugAndOpen, simulatedDesk } from "./test/keyboards";

passTimeAtOnce();

const KEY = { type: 16, code1: 2, code2: 0x1e, code3: 7 };
/**
 * The values differ from each other, so that swapped bytes show up. Hue 11 and saturation 224
 * appear as 0b e0 in the light rows below.
 */
const COLOR = { colorMode: 1, paletteIndex: 5, hue: 11, saturation: 224, value: 191 };
const LIGHT = { type: 9, mode: 3, brightness: 255, speed: 9, direction: 1, ...COLOR };

/** The first reports that are sent to a keyboard, without the zeros at their end. */
test.each<[string, string, (manager: MechanicalManager) => unknown, string[]]>([
  ["OV75PROV2", "a key", (m) => m.writeKey({ ...KEY, index: 6 }, 1), ["aa10", "aa1d12000300000010021e"]],
  ["OV75PROV2", "a layer", (m) => m.readKeyMap(3), ["aa20000038", "aa20380038"]],
  [
    "OV75PROV2",
    "macros",
    (m) => m.writeMacroData(new Uint8Array(60).fill(1)),
    ["aa10", "aa2d0000181f0000aa55180008", "aa2d38003804000001010101"],
  ],
  ["OV75PROV2", "a reset", (m) => m.resetKeyboard(), ["aa10", "aa31000038"]],
  ["OV87RPRO", "a reset by radio", (m) => m.resetKeyboard(), ["aa10", "aa31000018"]],
  ["VO61PRO", "a key", (m) => m.writeKey({ ...KEY, index: 37 }, 2), ["05020205021e"]],
  ["VO61PRO", "a layer", (m) => m.readKeyMap(2), ["1201801c", "12019c1c"]],
  [
    "VO61PRO",
    "the edge light",
    (m) => m.writeKnobLighting?.({ ...LIGHT, enabled: true }),
    ["07020203", "070201c8", "07020304", "0702040be0", "0902"],
  ],
  ["VO61PRO", "macros", (m) => m.writeMacroData(Uint8Array.of(1)), ["10", "0f015101ff", "0f00001c01"]],
  ["OVR87", "a key", (m) => m.writeKey({ ...KEY, index: 6 }, 1), ["061007180000010010021e07"]],
  ["OVR87", "a layer", (m) => m.readKeyMap(1), ["06083a00000001", "06083a38000001"]],
  ["OVR87", "colors", (m) => m.readKeyColors(), ["06133a", "06133a38"]],
  ["OVR87", "the backlight", (m) => m.writeLighting(LIGHT), ["060b0b0000010003ff090101000be0bf"]],
  ["OVR87", "an effect", (m) => m.setLightingEffect(4), ["0616000000010004"]],
  ["OVR87", "the sleep time", (m) => m.setAutoSleepTime(600), ["06fc0200005802"]],
])("%s, %s", async (modelKey, name, act, expected) => {
  // The row's name also chooses the connection: without "by radio" at its end, the keyboard isn't
  // opened through a receiver.
  const { manager } = await plugAndOpen(
    simulatedDesk(timerClock()),
    modelKey,
    name.endsWith("by radio") ? { link: "receiver" } : {},
  );
  // Spying starts after the keyboard is open, so the reports of opening it aren't in the list.
  const send = vi.spyOn(manager.hidDevice as HIDDevice, "sendReport");
  await act(manager);
  const reports = send.mock.calls.map(([, data]) => Buffer.from(data as Uint8Array).toString("hex"));
  // Reports after the expected ones aren't compared, but a missing one fails. The pattern removes
  // zeros in pairs, so a last byte such as e0 stays whole.
  expect(reports.slice(0, expected.length).map((hex) => hex.replace(/(00)+$/, ""))).toEqual(expected);
});
