/*
 * Runs the mouse page against simulated devices and checks what happens when a mouse sleeps, is
 * unplugged, is swapped for another model or changes its onboard profile by itself. The tests
 * start from `connectedMouse`, act on the mouse or the page, and then poll, because the page
 * reacts asynchronously. Several of them compare the page with the simulated mouse's memory, so
 * that a wrong write is noticed as well as a wrong display.
 */
import { expect, test } from "vitest";
import { nextTask } from "../../devices/hid/next-task";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseParts } from "./context";
import { connectedMouse } from "./test/connected-mouse";

const read = (model: string) => `OV ${model} connected · settings verified`;

test("a sleeping mouse is reported once, and connects when it wakes up", async () => {
  const { bench, controller, mouse, status, state, devicesAreFree } = await connectedMouse("SELKA", "dpi");
  mouse.unplug();
  await expect.poll(status).toBe("OV SELKA disconnected");
  await expect.poll(devicesAreFree).toBe(true);
  const again = await bench.plug("SELKA", { granted: true });
  // From here the mouse is plugged in but doesn't answer. The second press of "power" further down
  // wakes it.
  again.press("power");
  expect(await controller.connect({ request: false })).toBe(false);
  expect([controller.connectionAsleep(), controller.connectionCancelled(), controller.connected()]).toEqual([
    true,
    false,
    false,
  ]);
  // Keeps the message and the length of the log. The quick attempt below must change neither,
  // because a page that retries by itself would otherwise repeat the same report.
  const [told, entries] = [status(), state.log.length];
  expect(told).toBe("OV SELKA did not answer. Move the mouse to wake it, then try again.");

  expect(await controller.connect({ request: false, quick: true })).toBe(false);
  expect([controller.connectionAsleep(), status(), state.log.length]).toEqual([true, told, entries]);
  await expect.poll(devicesAreFree).toBe(true);

  again.press("power");
  expect(await controller.connect({ request: false, quick: true })).toBe(true);
  expect([status(), controller.connectionError()]).toEqual([read("SELKA"), ""]);
});

test("closing the browser's device list isn't shown as an error", async () => {
  const { bench, controller, mouse, status } = await connectedMouse("PB318", "dpi");
  mouse.unplug();
  await expect.poll(() => controller.connected()).toBe(false);
  // Stands for a user who closes the list without choosing. The connection then ends as cancelled,
  // not as failed.
  bench.choose(null);
  expect(await controller.connect()).toBe(false);
  expect(controller.connectionCancelled()).toBe(true);
  const again = await bench.plug("PB318", { granted: true });
  // Now the device is found but can't be opened, which is a real error. The cancelled flag of the
  // attempt before must be cleared, and the status line must show the same text as
  // `connectionError`.
  again.fail("refuse-open", { times: 9 });
  expect(await controller.connect({ request: false })).toBe(false);
  expect([controller.connectionCancelled(), status()]).toEqual([false, controller.connectionError()]);
});

test("another model starts with its own state, after the last changes were written to the previous one", async () => {
  const { controller, mouse, workspace, status } = await connectedMouse("TORMAK_V2", "lighting");
  const speed = () => (mouse.memory() as { profiles: { lighting: Uint8Array }[] }).profiles[0]?.lighting;
  // `slice` makes a copy, so later writes to the mouse's memory can't change the bytes to compare
  // with.
  const before = speed()?.slice();
  const mode = workspace.querySelector("#tormakMouseLightingMode") as HTMLSelectElement;
  mode.value = "3";
  mode.dispatchEvent(new Event("change", { bubbles: true }));
  // The model is changed straight after the edit, without waiting for the write. `selectModel`
  // itself has to let the write finish before it closes the session, or the next expectation
  // fails.
  expect(await controller.selectModel("SELKA")).toBe(true);
  expect(speed()).not.toEqual(before);
  expect([controller.connected(), controller.modelKey()]).toEqual([false, "SELKA"]);
  expect(status()).toContain("Plug in the OV SELKA 2.4 GHz receiver");
  // No mouse product has this key, so the call returns false and the page stays on the model it
  // has.
  expect(await controller.selectModel("VE75VIRADU")).toBe(false);
  expect(workspace.querySelector<HTMLElement>('[data-mouse-panel="overview"]')?.hidden).toBe(false);
});

test("another finish's card isn't shown as the connected mouse", async () => {
  const { controller } = await connectedMouse("PB318", "overview");
  controller.setSkin("white");
  const matches = (skin?: string) => controller.matchesCard("PB318", skin);
  // "black" is a finish of this model but not the current one, so it doesn't match. "gone" isn't a
  // finish of the model and the last call names none; in both cases only the model counts.
  expect([matches("white"), matches("black"), matches("gone"), matches()]).toEqual([true, false, true, true]);
  expect(controller.matchesCard("SELKA", "white")).toBe(false);
});

test("after the user switches the onboard profile on the mouse, the page shows its settings", async () => {
  const { controller, mouse } = await connectedMouse("TORMAK_V2", "dpi");
  const memory = mouse.memory() as { profiles: { lighting: Uint8Array }[] };
  // Both axes of the third stage
  for (const place of [7, 15]) memory.profiles[1]?.lighting.set([11], place);
  mouse.firmware.restore(memory);
  // Takes a new snapshot at each call, since the settings may be replaced when the mouse is read
  // again.
  const settings = () => controller.profileDriver.snapshot()?.tormakMouse as MouseSettings;
  expect(settings().dpiStages[2]?.x).toBe(1600);
  mouse.press("profile");
  await expect.poll(() => settings().dpiStages[2]?.x).toBe(1200);
});

test("if the user switches the profile on a Garrow PRO, the page shows it and writes no stage of the previous one", async () => {
  const { controller, mouse, workspace } = await connectedMouse("PB318", "dpi");
  const { stores } = mouse.firmware.memory() as { stores: Uint8Array[] };
  // The first stage of the second profile has 1000 on both axes.
  stores[1]?.set([0x13, 0x13, 0, 0x2f], 0x0c);
  const axis = (name: string) =>
    workspace.querySelector<HTMLInputElement>(`[aria-label="DPI stage 1 ${name} axis"]`);
  const shown = () => [axis("X")?.value, axis("Y")?.value];
  expect(shown()).toEqual(["400", "400"]);
  mouse.press("profile");
  // The mouse reports this switch, so the page follows without any action by the user.
  await expect.poll(shown).toEqual(["1000", "1000"]);

  // This mouse doesn't report the change.
  mouse.firmware.restore({ ...(mouse.firmware.memory() as object), profile: 0 });
  const y = axis("Y") as HTMLInputElement;
  // The page still shows the second profile while the mouse is already on the first. The edit was
  // meant for the profile on the page, so it must be dropped and the first profile shown instead.
  y.value = "500";
  y.dispatchEvent(new Event("change", { bubbles: true }));
  await expect.poll(shown).toEqual(["400", "400"]);
  // Looks into the first profile's memory directly, to prove that the 500 never reached it.
  expect(stores[0]?.slice(0x0c, 0x0f)).toEqual(Uint8Array.of(7, 7, 0));
  expect(document.getElementById("tormakMouseNoticeText")?.textContent).toContain("another onboard profile");
  // Waits for work that is still running, so that it doesn't reach into the next test.
  await controller.profileDriver.settled?.();
});

test("a Garrow PRO on its cable is found although its receiver is connected too", async () => {
  const { bench, controller, mouse: receiver } = await connectedMouse("PB318", "dpi", { link: "receiver" });
  // The mouse answers both checks, so this takes the full two seconds that `lostItsMouse` waits
  // between them.
  expect(await controller.lostItsMouse()).toBe(false);
  const cable = await bench.plug("PB318", { granted: true });
  // The receiver stays plugged in and its session open, but the mouse no longer answers through
  // it. That is the state in which `lostItsMouse` returns true.
  receiver.press("power");
  expect(await controller.lostItsMouse()).toBe(true);
  expect(await controller.connect({ request: false })).toBe(true);
  expect(document.getElementById("tormakMouseTransport")?.textContent).toBe("Wired");

  // The mouse is on its receiver again, and asleep at first. The page says so and offers to try again.
  cable.unplug();
  await expect.poll(controller.connected).toBe(false);
  expect(await controller.connect({ request: false })).toBe(false);
  expect(controller.connectionAsleep()).toBe(true);
  expect(document.getElementById("tormakMouseNotice")?.textContent).toContain("Wake it and try again.");
  receiver.press("power");
  document.getElementById("tormakMouseConnectButton")?.click();
  await expect.poll(controller.connected).toBe(true);
});

// With 4 lost answers the page recovers and saves the new profile, whose lighting mode is 9. With
// 99 it has to disconnect and save nothing.
test.each([
  [4, true, [9]],
  [99, false, []],
])(
  "%i answers are lost when the user switches the onboard profile on the mouse",
  async (times, isThere, saved) => {
    const { controller, mouse, savedProfiles } = await connectedMouse("TORMAK_V2", "lighting");
    controller.keepProfileSlot();
    const memory = mouse.memory() as { profiles: { lighting: Uint8Array }[] };
    memory.profiles[1]?.lighting.set([9], 45);
    mouse.firmware.restore(memory);
    mouse.fail("lose-reply", { times });
    mouse.press("profile");
    // Waits for either outcome, because the two cases end differently.
    await expect.poll(() => savedProfiles.length > 0 || !controller.connected()).toBe(true);
    // The page never goes on with the former profile's settings.
    const modes = savedProfiles.map(({ lighting }) => lighting.mode);
    expect([controller.connected(), modes]).toEqual([isThere, saved]);
  },
);

test("the page shows the onboard profile that the user switches to on the mouse while a change is read back", async () => {
  const { controller, mouse, workspace } = await connectedMouse("TORMAK_V2", "polling");
  const rate = () =>
    workspace.querySelector<HTMLElement>('#tormakMousePollRates [aria-pressed="true"]')?.dataset
      .mousePollRate;
  const { refresh, writesSettled } = controller as unknown as MouseParts;
  const faults: unknown[] = [];
  // Each round presses the profile button one exchange later than the round before, from 1 to 15,
  // to reach the different moments of writing and reading back.
  for (let after = 1; after < 16; after += 1) {
    workspace.querySelector<HTMLElement>(`[data-mouse-poll-rate="${after % 2 ? 125 : 500}"]`)?.click();
    const begun = mouse.exchanges;
    // The limit of 300 turns ends the wait when a change needs fewer exchanges than `after`.
    for (let turn = 0; turn < 300 && mouse.exchanges < begun + after; turn += 1) await nextTask();
    mouse.press("profile");
    // The report of the switch can start another reading after the first wait is over, so the test
    // lets one task pass and waits again.
    await writesSettled();
    await nextTask();
    await writesSettled();
    const shown = rate();
    // Reads the mouse once more as the reference. A rate that differs from the one shown before
    // means that the page had kept the wrong profile; the round is noted, so a failure lists all
    // such moments.
    await refresh();
    if (shown !== rate()) faults.push([after, shown, rate()]);
  }
  expect(faults).toEqual([]);
});
