/*
 * Runs the headset workspace end to end: tests open the page, click its controls or call the
 * controller, wait for the work to end, then compare switches, status text and device memory. The
 * first ones follow a setting from click through readback to the profile, including writes that
 * are dropped or confirmed late. The later ones connect and unplug the headset, and check that
 * other windows get the devices back when no connection is left.
 */
import { expect, test, vi } from "vitest";
import { openHeadset } from "./test/open-headset";

type Headset = Awaited<ReturnType<typeof openHeadset>>;

/**
 * Being disabled outranks being checked, so a locked switch reads "off limits" whatever its value.
 * Surround comes first in the result.
 */
const toggles = ({ dom: { ovCordaSurroundToggle, ovCordaAiNrToggle } }: Headset) =>
  [ovCordaSurroundToggle, ovCordaAiNrToggle].map(({ checked, disabled }) =>
    disabled ? "off limits" : checked ? "on" : "off",
  );

test("a headset setting is switched, read back and saved in the profile", async () => {
  const page = await openHeadset("sound", { dongle: true });
  const { dom, controller, headset, settled, saveActiveProfile, status } = page;
  expect(status()).toMatch(/^Capabilities: 1 \(Equalizer\), .* · supported settings are ready$/);
  const toggle = dom.ovCordaSurroundToggle;
  toggle.focus();
  toggle.click();
  // Nothing has been awaited since the click, so the blocker has to report the write from the
  // moment it starts.
  expect(controller.backgroundBlocker()).toMatch(/current OV Corda setting/);
  expect(toggles(page)).toEqual(["on", "off limits"]);
  await settled();
  expect(headset?.memory()).toMatchObject({ 2: [1, 2, 5] });
  // The switches are redrawn after the write, and keyboard focus must survive that.
  expect([document.activeElement, ...toggles(page)]).toEqual([toggle, "on", "off"]);
  expect(status()).toBe("Xear Surround Headphone: on · device readback matched");
  expect(saveActiveProfile).toHaveBeenCalledOnce();

  // Switch back before the headset has answered.
  toggle.click();
  toggle.click();
  await settled();
  // From on, the two clicks lead to off and on again, so the last one has to win.
  expect(toggles(page)).toEqual(["on", "off"]);
  expect(controller.backgroundBlocker()).toBe("");
});

test("a setting that the headset doesn't keep returns to what it was", async () => {
  const page = await openHeadset("sound", { dongle: { firmware: "forgetful" } });
  page.dom.ovCordaSurroundToggle.click();
  await page.settled();
  expect(toggles(page)).toEqual(["off", "off"]);
  expect(page.status()).toBe(
    "Xear Surround Headphone readback did not match the requested values. Setting was not kept.",
  );
  // The headset is still connected, so the failed change must not be left for the profile to apply
  // later.
  expect(page.saveActiveProfile).not.toHaveBeenCalled();
});

test("a setting that the desktop app confirms too late is kept", async () => {
  const held: Record<number, readonly number[]> = { 0: [2, 14], 2: [0, 2, 5], 14: [0, 3] };
  const headsetHid = {
    async query(command: number) {
      // The first number counts the command and its parameters, without the padding. Command 2
      // with [0, 2, 5] gives 4, 2, 0, 2, 5 and then zeros up to 15 numbers.
      const answer = [(held[command]?.length ?? 0) + 1, command, ...(held[command] ?? [])];
      return { supported: true, bytes: Object.assign(new Array(15).fill(0), answer) };
    },
    async setFeature([length = 0, feature = 0, ...params]: number[]) {
      // The value is stored before the error is thrown, so the write worked although its caller
      // sees a failure. Just reading it back can tell.
      held[feature] = params.slice(0, length - 1);
      throw new Error("Windows PowerShell did not finish in time.");
    },
  };
  vi.stubGlobal("ovDesktop", { headsetHid });
  const page = await openHeadset("sound", { dongle: true });
  page.dom.ovCordaSurroundToggle.click();
  await page.settled();
  // Feature 2 began as [0, 2, 5]. The switch changes the first number and has to write the other
  // two back as they were.
  expect([held[2], ...toggles(page)]).toEqual([[1, 2, 5], "on", "off"]);
  expect(page.saveActiveProfile).toHaveBeenCalledOnce();
});

test("settings that can't be read can't be switched", async () => {
  const page = await openHeadset("sound", { dongle: { firmware: "mute" } });
  expect(page.status()).toMatch(/ · parameter readback is unavailable on this transport$/);
  expect(toggles(page)).toEqual(["off limits", "off limits"]);
});

test("an unplugged headset reconnects by itself, and other windows can use it until then", async () => {
  const page = await openHeadset("sound", { dongle: true });
  const { bench, controller, dom, headset, devicesAreFree } = page;
  expect([controller.connected(), devicesAreFree()]).toEqual([true, false]);
  headset?.unplug();
  await expect.poll(devicesAreFree).toBe(true);
  expect([controller.connected(), dom.ovCordaConnectionLabel.textContent]).toEqual([false, "Disconnected"]);
  expect(toggles(page)).toEqual(["off limits", "off limits"]);
  await bench.plug("OVCORDA", { granted: true });
  // Access was already granted, so this finds the headset without the browser's device list.
  expect(await controller.reconnect()).toBe(true);
  expect([dom.ovCordaConnectionLabel.textContent, toggles(page)]).toEqual(["Connected", ["off", "off"]]);
  expect(["black", "white", ""].map((skin) => controller.matchesCard("OVCORDA", skin))).toEqual([
    true,
    false,
    true,
  ]);
});

test("a headset that is plugged in while the browser's device list is open connects once that is closed", async () => {
  const { bench, controller } = await openHeadset("sound");
  // Not awaited on purpose: the attempt stays open until the list is closed below, and the
  // reconnection has to queue behind it.
  const choosing = controller.connect({ request: true });
  await bench.plug("OVCORDA", { granted: true });
  const reconnecting = controller.reconnect();
  bench.choose(null);
  expect([await choosing, await reconnecting, controller.connected()]).toEqual([false, true, true]);
});

test.each<[what: string, prepare: (page: Headset) => unknown, request: boolean, says: string]>([
  ["closed chooser", ({ bench }) => bench.choose(null), true, "No OV Corda dongle selected"],
  [
    "headset that wasn't approved",
    ({ bench }) => bench.plug("OVCORDA"),
    false,
    "Open Devices and select OV Corda to approve it in Studio",
  ],
  [
    "headset that another program holds",
    async ({ bench }) => (await bench.plug("OVCORDA", { granted: true })).fail("refuse-open"),
    false,
    "The device is in use or not ready. Close other Studio windows and reconnect it.",
  ],
])("a %s lets other windows use the devices", async (_what, prepare, request, says) => {
  const page = await openHeadset("sound");
  await prepare(page);
  const running = page.controller.connect({ request });
  expect(page.controller.backgroundBlocker()).toMatch(/finish connecting/);
  // A second attempt during the first is turned down at once, and must not disturb the one that is
  // running.
  expect(await page.controller.connect({ request })).toBe(false);
  expect(await running).toBe(false);
  expect(page.status()).toBe(says);
  await expect.poll(page.devicesAreFree).toBe(true);
});
