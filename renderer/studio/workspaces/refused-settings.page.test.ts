/*
 * Runs the whole page against simulated devices that refuse some changes, and checks that the
 * refusal doesn't leak into the saved profile. Each test saves a setting on one device, unplugs it
 * and plugs in a second one of the same model that won't take that setting. It then makes another
 * change on the page, which saves the profile again, and expects the refused setting to be still
 * there beside the new one.
 */
import { beforeEach, expect, test } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import { buttonIn } from "../../features/mechanical-keyboard/test/connected-keyboard";
import { openWithAllDevices } from "../test/all-devices";
import { passTimeAtOnce } from "../test/time";

passTimeAtOnce();
beforeEach(() => localStorage.clear());

// biome-ignore lint/suspicious/noExplicitAny: each firmware has its own memory
type Memory = any;

/** Makes a device refuse changes of a part of its memory. `keep` restores this part. */
function refuse({ firmware }: DeviceHandle, keep: (memory: Memory) => void): void {
  const undo = () => {
    // Works on a copy, so the firmware's memory changes only through restore.
    const memory = structuredClone(firmware.memory());
    keep(memory);
    firmware.restore(memory);
  };
  // Wraps both ways in which a report can reach the firmware, so neither gets around the refusal.
  for (const way of ["output", "setFeature"] as const) {
    const take = firmware[way].bind(firmware);
    firmware[way] = (...report) => {
      // Some boards only store a change a moment after their answer.
      undo();
      take(...report);
      undo();
    };
  }
}

test("a profile keeps what another keyboard of the model refuses, also if the user makes other changes", async () => {
  const { bench, page, state, dom, profile, rests } = await openWithAllDevices();
  const keyboard = await bench.plug("OV75PROV2", { granted: true });
  await rests();
  const stored = () => profile("default:OV75PROV2")?.data.mechanical as Memory;
  // An unknown code gives index 0, the same as a real key could have, so the codes used here must
  // exist in the layout.
  const indexOf = (code: string) => state.layout?.keys.find((key) => key.code === code)?.index ?? 0;
  const actionOf = (code: string) =>
    stored().keyMaps.base.find(({ index }: { index: number }) => index === indexOf(code));
  const mute = async (code: string) => {
    page.mechanical?.setTab("keymap");
    page.mechanical?.selectKey(indexOf(code), false);
    buttonIn(dom.mechanicalKeymapActions, "Mute").click();
    await rests();
  };
  await mute("KeyF");
  dom.proScanDelay.value = "5";
  dom.proScanDelay.dispatchEvent(new Event("change"));
  await rests();
  // Remembered as the expected value before the second keyboard can influence the profile.
  const muted = actionOf("KeyF");
  keyboard.unplug();
  await rests();

  const other = await bench.plug("OV75PROV2", { granted: true });
  // Read before the page gets time to settle, so this is the second keyboard's own action for the
  // key and not the muted one.
  const { KeyF } = (other.memory() as Memory).layers[0];
  refuse(other, ({ functions, layers }) => {
    functions[42] = 3;
    layers[0].KeyF = KeyF;
  });
  await rests();
  // The page shows the 3 that the keyboard insists on, while the profile checked below must still
  // hold 5.
  expect([state.connected, dom.proScanDelay.value]).toEqual([true, "3"]);
  await mute("KeyR");
  dom.proWinLock.click();
  await rests();
  expect(stored().settings).toMatchObject({ scanDelay: 5, winLock: true });
  // Both keys were muted the same way, so their actions may differ only in the index.
  expect([actionOf("KeyF"), actionOf("KeyR")]).toEqual([muted, { ...muted, index: indexOf("KeyR") }]);
});

test("a profile keeps what another headset refuses, also if the user makes other changes", async () => {
  const { bench, page, dom, profile, openPageOf, rests } = await openWithAllDevices();
  const headset = await bench.plug("OVCORDA", { granted: true });
  await rests();
  await openPageOf("OVCORDA");
  dom.ovCordaSurroundToggle.click();
  await rests();
  const features = () => (profile("default:OVCORDA")?.data.ovCorda as Memory)?.features;
  expect(features()).toEqual({ surround: true, aiNoiseReduction: false });
  headset.unplug();
  await rests();

  refuse(await bench.plug("OVCORDA", { granted: true }), (memory) => {
    memory[2] = [0, 2, 5];
  });
  await rests();
  // Checking the connection too shows that the switch is off because of the headset's answer and
  // not because the headset is missing.
  expect([page.headset?.connected(), dom.ovCordaSurroundToggle.checked]).toEqual([true, false]);
  dom.ovCordaAiNrToggle.click();
  await rests();
  // Surround stays true although its switch was off when the other setting was saved.
  expect(features()).toEqual({ surround: true, aiNoiseReduction: true });
});
