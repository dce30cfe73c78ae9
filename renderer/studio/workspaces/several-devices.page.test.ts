/*
 * Plugs simulated keyboards, mice and headsets into one studio page and checks that settings end
 * up in the right profile and on the right device when pages, plugs and profiles change in quick
 * succession. The tests get their page and helpers from openWithAllDevices, plug devices in
 * through bench, and then compare the device's memory with the stored profile. The order of awaits
 * matters: rests stands between steps that must be over, and where a step has to fall into
 * unfinished work, it is left out or replaced by a short pause. The same profile ids return in
 * many tests, so local storage is emptied before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { nextTask } from "../../devices/hid/next-task";
import { pause } from "../../devices/hid/pause";
import type { KeyboardSettings } from "../../devices/mechanical-manager";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import { TestWindows } from "../../features/headset/test/windows";
import { openWithAllDevices } from "../test/all-devices";
import { passTimeAtOnce } from "../test/time";

passTimeAtOnce();
beforeEach(() => localStorage.clear());
afterEach(() => {
  // Takes away the ovDesktop global that the last test sets, even if that test fails halfway.
  vi.unstubAllGlobals();
});

/**
 * These model keys are what bench.plug, openPageOf and click take. A device's first profile has
 * the id "default:" followed by its key, such as default:PB318.
 */
const OV75 = "VE75VIRADU";
const GARROW = "PB318";

test("a change that the keyboard accepts after the user has left its page is still there afterwards", async () => {
  const { bench, page, state, openPageOf, click, rests } = await openWithAllDevices();
  const keyboard = await bench.plug(OV75, { granted: true });
  await bench.plug("SELKA", { granted: true });
  await rests();

  // The keyboard has to answer late, so that the change started on the next line is still
  // unanswered when the mouse's page opens.
  keyboard.fail("late-reply", { delay: 2500, times: 3 });
  // Not awaited on purpose: with an await the change would be complete before the user leaves, and
  // the test would no longer cover the late answer.
  void page.socd.applySocdPower(true);
  await openPageOf("SELKA");
  // Makes sure that the keyboard's page was really left before the click that returns to it.
  expect(state.deviceLibrary.view).toBe("mouse");
  click(OV75);
  await rests();
  expect(state.deviceLibrary.view).toBe("studio");
  // Reads the keyboard's own memory, because a switch that is merely shown as on would not prove
  // that the change has lasted.
  expect((keyboard.memory() as Memory).socd.on).toBe(true);
});

test.each(["OV75PROV2", "VO61RPRO"])(
  "what the user changes with the keys of %s just before opening another keyboard stays in its profile",
  async (modelKey) => {
    const { bench, openPageOf, rests, profile } = await openWithAllDevices();
    const keyboard = await bench.plug(modelKey, { granted: true });
    await rests();
    await bench.plug("OVR61", { granted: true });
    await rests();
    // Looks the profile up again on each call, since the same value is read before and after the
    // key press.
    const saved = () => {
      const data = profile(`default:${modelKey}`)?.data.mechanical as { settings: KeyboardSettings };
      return data.settings.winLock;
    };
    expect(saved()).toBe(false);
    // No rests between the key press and the page change: the new value has to reach the profile
    // as part of leaving the keyboard, not during a quiet moment before.
    keyboard.press("Fn+MetaLeft");
    await openPageOf("OVR61");
    // The keyboard must be closed by now, so the saved value has to come from before the handover
    // and can't be read from it later.
    expect([keyboard.opened, saved()]).toEqual([false, true]);
  },
);

// The wrong card is a mouse in one case and a keyboard in the other, so the second click has to
// win both within the family of mice and across families.
test.each(["SELKA", OV75])("a click on the mouse's card wins over one on %s just before", async (wrong) => {
  const { bench, page, state, profile, openPageOf, click, rests } = await openWithAllDevices();
  for (const model of ["OVR87", GARROW, wrong]) await bench.plug(model, { granted: true });
  await rests();
  await openPageOf(GARROW);
  // Changes the profile first, so that its tormakMouse data holds a choice of the user that a
  // mix-up with the wrong device could overwrite.
  document.getElementById("tormakMouseMotionSync")?.click();
  await rests();
  const saved = structuredClone(profile(`default:${GARROW}`)?.data.tormakMouse);

  await page.hub.openDeviceHub();
  await rests();
  click(wrong);
  // The short gap lets the first click take effect, while the missing rests means that its page
  // need not be finished when the second click comes.
  await pause(50);
  click(GARROW);
  await rests();
  const { view, modelKey } = state.deviceLibrary;
  expect([view, modelKey, page.mouse?.connected()]).toEqual(["mouse", GARROW, true]);
  expect(profile(`default:${GARROW}`)?.data.tormakMouse).toEqual(saved);
});

test("a mouse's page stays its own if the mouse of the former page is plugged in just before it opens", async () => {
  const { bench, page, state, openPageOf, click, unplug, rests } = await openWithAllDevices();
  for (const model of [GARROW, "SELKA"]) await bench.plug(model, { granted: true });
  await rests();
  await openPageOf(GARROW);

  // The page checks for two seconds whether this mouse replaces the connected one.
  await bench.plug(GARROW, { granted: true });
  // There is no rests after the second GARROW is plugged in, so the check for a replacement can
  // still be running while the page changes.
  await page.hub.openDeviceHub();
  click("SELKA");
  // Polls for the exact state that the next step needs, SELKA shown and connected, so that the
  // unplugging follows within about 20 ms of it.
  while (state.deviceLibrary.modelKey !== "SELKA" || !page.mouse?.connected()) await pause(20);
  // With SELKA gone, the page has no mouse while GARROW mice are still plugged in. A check left
  // over from the former page could now take one of them.
  unplug("SELKA");
  await rests();
  // 3000 ms is longer than the two seconds of the check, so a wrong replacement would have
  // happened before the comparison.
  await pause(3000);
  await rests();
  expect([state.deviceLibrary.modelKey, page.mouse?.modelKey()]).toEqual(["SELKA", "SELKA"]);
});

test("a profile that is chosen while its mouse is being opened is on the mouse afterwards", async () => {
  const { bench, state, profiles, profile, addProfile, openPageOf, unplug, rests } =
    await openWithAllDevices();
  const selka = await bench.plug("SELKA", { granted: true });
  await rests();
  await openPageOf("SELKA");
  const other = structuredClone(addProfile("other").data);
  // This memory and the copy of "other" both date from before Motion Sync is switched. At the end
  // the mouse must equal this memory again, which it can't if it still has the default profile's
  // change.
  const before = selka.memory();
  document.getElementById("tormakMouseMotionSync")?.click();
  await rests();
  const own = structuredClone(profile("default:SELKA")?.data);
  unplug("SELKA");
  await rests();

  const back = await bench.plug("SELKA", { granted: true });
  const status = document.getElementById("tormakMouseActionStatus");
  // Steps one task at a time to catch the moment when the status first says that the mouse is
  // being opened. The 100 ms after it move the choice of the profile further into the opening.
  while (!status?.textContent?.startsWith("Opening")) await nextTask();
  await pause(100);
  expect(await profiles.selectLocalProfile("other")).toBe(true);
  await rests();
  expect(state.activeProfileId).toBe("other");
  expect(back.memory()).toEqual(before);
  // Neither profile may take over the other's settings: "other" keeps its first copy, and the
  // default one keeps the Motion Sync change.
  expect([profile("other")?.data.tormakMouse, profile("default:SELKA")?.data.tormakMouse]).toEqual([
    other.tormakMouse,
    own?.tormakMouse,
  ]);
});

test("a mouse that is just being opened refuses another profile, and the former one keeps its settings", async () => {
  const { bench, page, state, profiles, profile, addProfile, openPageOf, rests } = await openWithAllDevices();
  const selka = await bench.plug("SELKA", { granted: true });
  await rests();
  await openPageOf("SELKA");
  const before = selka.memory();
  document.getElementById("tormakMouseMotionSync")?.click();
  await rests();
  const own = structuredClone(profile("default:SELKA")?.data.tormakMouse);

  // The user has clicked a wrong card and then this one. The mouse was changed on another computer.
  await page.mouse?.selectModel(GARROW);
  await page.mouse?.selectModel("SELKA");
  // The mouse is set back behind the page's back, so from here its memory and the default profile
  // disagree about Motion Sync.
  selka.firmware.restore(before as never);
  await page.mouse?.connect({ request: false });
  // Ripple Control is set in the new profile so that choosing it asks for a write, which the mouse
  // then ignores.
  addProfile("other", ({ tormakMouse }) => {
    (tormakMouse as unknown as MouseSettings).sensor.rippleControl = true;
  });
  selka.fail("ignore-write", { times: 99 });
  expect(await profiles.selectLocalProfile("other")).toBe(false);
  // A save right after the refusal would show if the page still held the refused settings or the
  // mouse's old ones, because they would now land in the default profile.
  profiles.saveActiveProfile();
  expect(state.activeProfileId).toBe("default:SELKA");
  expect(profile("default:SELKA")?.data.tormakMouse).toEqual(own);
});

test("a profile keeps settings that another mouse of the model refuses", async () => {
  const { bench, page, profile, openPageOf, rests } = await openWithAllDevices();
  // Takes the end of the element's id: "MotionSync" clicks tormakMouseMotionSync. If the element
  // is missing nothing happens, and the comparisons that follow fail instead.
  const toggle = (id: string) => document.getElementById(`tormakMouse${id}`)?.click();
  const sensor = () => (profile("default:SELKA")?.data.tormakMouse as MouseSettings | undefined)?.sensor;
  const own = await bench.plug("SELKA", { granted: true });
  await rests();
  await openPageOf("SELKA");
  toggle("MotionSync");
  await rests();
  const { motionSync, rippleControl } = { ...sensor() };

  const other = await bench.plug("SELKA", { granted: true });
  other.fail("ignore-write", { times: 16 });
  // The first mouse leaves only after its twin is plugged in and set to ignore writes, so the twin
  // takes over the open page and the same profile.
  own.unplug();
  await rests();
  const shown = () => (document.getElementById("tormakMouseMotionSync") as HTMLInputElement).checked;
  // The page shows what this mouse has, not what the profile wants: with true in the profile, the
  // switch is off.
  expect([page.mouse?.connected(), shown()]).toEqual([true, !motionSync]);
  toggle("RippleControl");
  await rests();
  expect(sensor()).toMatchObject({ motionSync, rippleControl: !rippleControl });

  // The user tries the other value, and then chooses the one that this mouse has.
  for (const chosen of [motionSync, !motionSync]) {
    toggle("MotionSync");
    await rests();
    expect(sensor()?.motionSync).toBe(chosen);
  }
});

test("a mouse that is unplugged while it is being connected connects once it is back", async () => {
  const { bench, page, openPageOf, unplug, rests } = await openWithAllDevices();
  const plug = () => bench.plug("SELKA", { granted: true });
  await plug();
  await rests();
  await openPageOf("SELKA");
  // The two waits put the second unplugging at an early and at a later point of the connecting.
  // The wait is also part of the comparison, so a failure names its case.
  for (const wait of [5, 100]) {
    unplug("SELKA");
    await plug();
    await pause(wait);
    unplug("SELKA");
    await plug();
    await rests();
    expect([wait, page.mouse?.connected()]).toEqual([wait, true]);
  }
});

test.each([0, 300, 1000])(
  "a mouse whose page is opened again %i ms after another profile is chosen has that profile",
  async (ms) => {
    const { bench, page, state, profiles, profile, addProfile, openPageOf, click, rests } =
      await openWithAllDevices();
    const selka = await bench.plug("SELKA", { granted: true });
    await rests();
    await openPageOf("SELKA");
    const other = structuredClone(addProfile("other").data.tormakMouse);
    const before = selka.memory();
    document.getElementById("tormakMouseMotionSync")?.click();
    document.querySelector<HTMLElement>("#tormakMouseDpiStages .tormak-dpi-row:nth-child(3) button")?.click();
    await rests();
    const own = structuredClone(profile("default:SELKA")?.data.tormakMouse);

    // The promise is kept and awaited only after the page was left and clicked again, so the
    // choice of the profile overlaps with the reopening by the given delay.
    const chosen = profiles.selectLocalProfile("other");
    await pause(ms);
    await page.hub.openDeviceHub();
    click("SELKA");
    expect(await chosen).toBe(true);
    await rests();
    expect(state.activeProfileId).toBe("other");
    expect(selka.memory()).toEqual(before);
    expect(["other", "default:SELKA"].map((id) => profile(id)?.data.tormakMouse)).toEqual([other, own]);
  },
);

test("a profile keeps its polling rate while its mouse is on a slower cable", async () => {
  const { bench, profile, openPageOf, unplug, rests } = await openWithAllDevices();
  const receiver = { granted: true, link: "receiver" };
  await bench.plug(GARROW, receiver);
  await rests();
  await openPageOf(GARROW);
  const choose = async (rate: number) => {
    document.querySelector<HTMLElement>(`[data-mouse-poll-rate="${rate}"]`)?.click();
    await rests();
  };
  const saved = () => profile(`default:${GARROW}`)?.data.tormakMouse as MouseSettings | undefined;
  const rate = () => saved()?.reportRate;
  await choose(8000);
  unplug(GARROW);
  await rests();

  // Not awaited yet, so that the connection type can be changed on the device before the plugging
  // in is finished. It is the first entry of the bench because the receiver was unplugged before.
  const plugged = bench.plug(GARROW, { granted: true });
  Object.assign(bench.devices()[0]?.firmware ?? {}, { connectionType: 2 });
  await plugged;
  await rests();
  // An unrelated change makes the page save the profile while the mouse is on the cable. The rate
  // of 8000 has to survive this save.
  document.getElementById("tormakMouseMotionSync")?.click();
  await rests();
  expect(rate()).toBe(8000);
  // Another model's first profile doesn't get this rate.
  await bench.plug("SELKA", { granted: true });
  await rests();
  await openPageOf("SELKA");
  expect(profile("default:SELKA")?.data.tormakMouse).toMatchObject({ reportRate: 1000 });
  await openPageOf(GARROW);
  unplug(GARROW);
  await rests();
  const { stores } = (await bench.plug(GARROW, receiver)).firmware.memory() as { stores: Uint8Array[] };
  await rests();
  expect([rate(), stores[0]?.[0]]).toEqual([8000, 64]);
  // The kept rate must not be stuck: a choice made by the user on the receiver still replaces 8000
  // with 1000.
  await choose(1000);
  expect(rate()).toBe(1000);
});

test("a DPI stage that is chosen on the mouse stays when its page is opened or the mouse connects again", async () => {
  const { bench, state, profiles, addProfile, openPageOf, unplug, rests } = await openWithAllDevices();
  await bench.plug("SELKA", { granted: true });
  await rests();
  await openPageOf("SELKA");
  addProfile("other");
  unplug("SELKA");
  await rests();
  const selka = await bench.plug("SELKA", { granted: true });
  await rests();
  expect(await profiles.selectLocalProfile("other")).toBe(true);
  selka.press("dpi");
  await rests();
  // Taken after the button press, so it holds a stage that the profile "other" didn't set. Opening
  // the page must not write the profile's stage over it.
  const chosen = selka.memory();
  await openPageOf("SELKA");
  expect([state.deviceLibrary.view, state.activeProfileId]).toEqual(["mouse", "other"]);
  expect(selka.memory()).toEqual(chosen);

  unplug("SELKA");
  await rests();
  const back = await bench.plug("SELKA", { granted: true });
  // Pressed without a rests after plugging in, so the stage changes while the page may still be
  // connecting the mouse.
  back.press("dpi");
  const next = back.memory();
  // Makes sure that the press had an effect; otherwise the last comparison would pass without
  // testing anything.
  expect(next).not.toEqual(chosen);
  await rests();
  expect(back.memory()).toEqual(next);
});

test("what the user changes on the headset's page just before its profile is deleted doesn't go into the next one", async () => {
  const { bench, openPageOf, rests, profiles, addProfile, profile, dom } = await openWithAllDevices();
  const headset = await bench.plug("OVCORDA", { granted: true });
  await rests();
  await openPageOf("OVCORDA");
  addProfile("Game");
  expect(await profiles.selectLocalProfile("Game")).toBe(true);
  // Deleting waits for the user's confirmation, so the promise is kept while the overlay opens and
  // the two clicks are made.
  const deleted = profiles.deleteLocalProfile("Game");
  await expect.poll(() => dom.deleteProfileOverlay.hidden).toBe(false);
  // The setting changes and the deletion is confirmed with no await between them, so the change is
  // still on its way when its profile disappears.
  dom.ovCordaSurroundToggle.click();
  dom.confirmDeleteProfileButton.click();
  await deleted;
  await rests();
  const isOn = (headset.memory() as Record<number, number[]>)[2]?.[0];
  expect([profile("Game"), profile("default:OVCORDA")?.data.ovCorda, isOn]).toMatchObject([
    undefined,
    { features: { surround: false } },
    0,
  ]);
});

test("a copy of a profile has what the user changed on the headset's page just before", async () => {
  const { bench, openPageOf, rests, profiles, state, dom } = await openWithAllDevices();
  await bench.plug("OVCORDA", { granted: true });
  await rests();
  await openPageOf("OVCORDA");
  await profiles.openProfileManager();
  // The copy is requested directly after the click, so it is right only if the pending change is
  // taken into the profile before copying.
  dom.ovCordaSurroundToggle.click();
  const copy = await profiles.requestDuplicateProfile(state.activeProfileId);
  expect(copy?.data.ovCorda).toMatchObject({ features: { surround: true } });
});

test("a mouse's page opens again after a click on a wrong card while its profile was being written", async () => {
  const { bench, page, state, openPageOf, click, unplug, rests } = await openWithAllDevices();
  const selka = await bench.plug("SELKA", { granted: true });
  await bench.plug(GARROW, { granted: true });
  await rests();
  await openPageOf("SELKA");
  const before = selka.memory();
  document.getElementById("tormakMouseMotionSync")?.click();
  await rests();
  await page.hub.openDeviceHub();
  unplug("SELKA");
  await rests();
  // The mouse comes back without the change, so it gets its profile once its page is open.
  (await bench.plug("SELKA", { granted: true })).firmware.restore(before as never);
  await rests();

  click("SELKA");
  // Waits only until the page is shown. With rests the profile would already be written, and the
  // wrong click would no longer interrupt anything.
  while (state.deviceLibrary.view !== "mouse") await nextTask();
  await page.hub.openDeviceHub();
  click(GARROW);
  await pause(50);
  click("SELKA");
  await rests();
  const { view, modelKey } = state.deviceLibrary;
  expect([view, modelKey, page.mouse?.connected()]).toEqual(["mouse", "SELKA", true]);
});

test("sound settings that Windows reports after the headset don't count as chosen by the user", async () => {
  // Set before the page is opened, so that the page finds the desktop bridge from its start.
  vi.stubGlobal("ovDesktop", new TestWindows().bridge);
  const { bench, openPageOf, rests, profile } = await openWithAllDevices();
  await bench.plug("OVCORDA", { granted: true });
  await rests();
  await openPageOf("OVCORDA");
  expect(profile("default:OVCORDA")?.data).toMatchObject({
    ovCorda: { output: { volume: 64 }, equalizer: { enabled: true } },
    seededFromDevice: true,
  });
});
