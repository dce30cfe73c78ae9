/*
 * Runs the profile driver against a simulated mouse and checks the page's settings, the mouse's
 * memory and what the driver returns. The tests open a connected model through openProfiles, build
 * profiles from a snapshot with a few changes, and hand them to take, which applies a profile to
 * the page and then syncs it to the mouse. Some pull the cable, refuse writes or reconnect the
 * mouse in between, to establish whose DPI stage, macros or onboard slot must survive.
 */
import { expect, test } from "vitest";
import type { ProfileData } from "../../core/state/profiles";
import type {
  ButtonAssignment,
  ContextMacro,
  MouseMacro,
  MouseSettings,
} from "../../devices/mouse/mouse-settings";
import { connectedMouse } from "./test/connected-mouse";

/**
 * Connects a mouse of the given model and adds helpers to what connectedMouse returns. A snapshot
 * keeps the settings under tormakMouse for all three models, SELKA included.
 */
async function openProfiles(modelKey: string) {
  const opened = await connectedMouse(modelKey, "overview");
  const { profileDriver: driver } = opened.controller;
  const snapshot = () => driver.snapshot() as ProfileData;
  return {
    ...opened,
    driver,
    snapshot,
    /** Returns the settings as they would be saved now. */
    settings: () => snapshot().tormakMouse as MouseSettings,
    // Starts from a new snapshot at each call, so the change is added to what the page holds at
    // that moment, not to a profile built earlier.
    profileWith(change: (settings: MouseSettings) => void): ProfileData {
      const data = snapshot();
      change(data.tormakMouse as MouseSettings);
      return data;
    },
    // A write that the mouse refuses makes this reject, while a profile that doesn't suit the
    // model gives false.
    async take(data: ProfileData) {
      await driver.apply(data, { silent: true });
      return driver.sync({ name: "Other", data }, { logResult: true });
    },
  };
}

const MACRO: ContextMacro = { name: "", contexts: [{ status: 0, type: 1, value: 4, delay: 20 }] };

/**
 * The models write actions differently. For TORMAK_V2, the param 0x010204 follows the type in the
 * bytes with its lowest byte first: 4, 2, 1. SELKA's macro has events instead of contexts, because
 * its product sets namedKeys.
 */
const FAMILIES: [modelKey: string, rate: number, action: Partial<ButtonAssignment>, macro: MouseMacro][] = [
  ["PB318", 1000, { type: 0x06, param: 1 }, { ...MACRO, name: "Hi" }],
  ["TORMAK_V2", 500, { type: 0x70, param: 0x010204, bytes: [0x70, 4, 2, 1] }, MACRO],
  [
    "SELKA",
    250,
    { type: 0x12, param: 4, bytes: [0x12, 0, 4] },
    { name: "Hi", mode: "hold", repeat: 2, events: [{ action: "press", code: 4, delay: 30 }] },
  ],
];

test.each(FAMILIES)("%s gets a whole profile, and the previous one again", async (...family) => {
  const [modelKey, rate, action, macro] = family;
  const { mouse, driver, snapshot, settings, profileWith, take } = await openProfiles(modelKey);
  const first = snapshot();
  // The buttons of a new profile have their factory actions.
  const actions = (data: ProfileData) =>
    (data.tormakMouse as MouseSettings).buttons.assignments
      .slice(0, 6)
      .map(({ type, param }) => [type, param]);
  expect(actions(driver.neutral() as ProfileData)).toEqual(actions(first));
  // The changes touch separate areas: rate, stages, sensor, one button with its macro and, for
  // TORMAK_V2, lighting. motionSync is inverted so that it differs from the mouse's value,
  // whatever that is.
  const other = profileWith((wanted) => {
    const { dpiStages, buttons, sensor } = wanted;
    wanted.reportRate = rate;
    wanted.currentDpiStage = 0;
    Object.assign(dpiStages[2] ?? {}, { x: 1500, y: 1500, color: "#123456" });
    sensor.motionSync = !sensor.motionSync;
    Object.assign(buttons.assignments[3] ?? {}, action);
    buttons.macros[3] = macro;
    if (modelKey === "TORMAK_V2") Object.assign(wanted.lighting, { mode: 3, state: true });
  });
  expect(await take(other)).toBe(true);
  expect(settings()).toMatchObject(other.tormakMouse as object);
  // Taking the same profile twice must leave the memory as it was after the first time. The clone
  // keeps the comparison value apart from later writes.
  const held = structuredClone(mouse.memory());
  await take(other);
  expect(mouse.memory()).toEqual(held);
  await take(first);
  expect(settings()).toEqual(first.tormakMouse);
});

test("if a profile lacks a button's macro, the button doesn't play the previous profile's", async () => {
  const { mouse, settings, profileWith, take } = await openProfiles("TORMAK_V2");
  const withMacro = (macro: ContextMacro | null) =>
    profileWith(({ buttons }) => {
      Object.assign(buttons.assignments[3] ?? {}, { type: 0x70, param: 0x010204, bytes: [0x70, 4, 2, 1] });
      buttons.macros[3] = macro;
    });
  // Entry 4 of the macro memory belongs to button 3. Its byte 2 is 1 for MACRO's single context
  // and 0 once the macro has been cleared.
  const actions = () => (mouse.memory() as { macros: Record<number, Uint8Array> }).macros[4]?.[2];
  const unknown = withMacro(null);
  await take(withMacro(MACRO));
  expect(actions()).toBe(1);
  await take(unknown);
  expect([actions(), settings().buttons.macros[3]]).toEqual([0, null]);
});

test("a profile that the mouse already has isn't written again", async () => {
  const { mouse, snapshot, take } = await openProfiles("SELKA");
  // Copies the count as it is now, so any further exchange with the mouse makes the last check
  // fail.
  const { exchanges } = mouse;
  expect(await take(snapshot())).toBe(true);
  expect(mouse.exchanges).toBe(exchanges);
});

test("a DPI stage that was chosen on the mouse is kept when its profile loads, but not by another profile", async () => {
  const { bench, mouse, controller, state, settings, snapshot, profileWith, take } =
    await openProfiles("SELKA");
  const saved = snapshot();
  const withStage = (currentDpiStage: number) =>
    profileWith((wanted) => Object.assign(wanted, { currentDpiStage }));
  // Makes the saved settings the active SELKA profile before the cable is pulled; the later checks
  // depend on this id.
  const first = { id: "first", name: "first", data: saved };
  state.profiles.push(first);
  state.activeProfileIds.SELKA = "first";
  controller.keepProfileSlot();
  // Another computer has chosen another stage.
  expect(controller.withOwnDpiStage({ ...first, data: withStage(4) })).toEqual(withStage(4));
  mouse.unplug();
  await expect.poll(controller.connected).toBe(false);
  // The mouse comes back as a new object, and its button is pressed before the test connects, so
  // the page has to learn the new stage from the mouse's state.
  const again = await bench.plug("SELKA", { granted: true });
  again.press("dpi");
  expect(await controller.connect({ request: false })).toBe(true);
  expect(settings().currentDpiStage).toBe(2);

  // The mouse's stage goes with the active profile: another id gets its data back unchanged, even
  // though the settings are the same.
  const withOwnDpiStage = (id: string) => controller.withOwnDpiStage({ id, name: id, data: saved });
  expect(withOwnDpiStage("chosen without the mouse")).toEqual(saved);
  const changed = { ...first, data: profileWith((wanted) => Object.assign(wanted, { reportRate: 250 })) };
  // This must be another mouse.
  expect(controller.withOwnDpiStage(changed)).toEqual(changed.data);
  await take(withOwnDpiStage("first"));
  expect(settings()).toEqual({ ...(saved.tormakMouse as object), currentDpiStage: 2 });
});

test("a profile doesn't get the DPI stage of another one that was being written when the cable was pulled", async () => {
  const { bench, mouse, controller, state, snapshot, profileWith, take } = await openProfiles("SELKA");
  const first = { id: "first", name: "first", data: snapshot() };
  state.profiles.push(first);
  state.activeProfileIds.SELKA = "first";
  controller.keepProfileSlot();
  const other = profileWith((wanted) =>
    Object.assign(wanted, { currentDpiStage: 3, reportRate: 250, debouncePress: 12 }),
  );
  const before = structuredClone(mouse.memory());
  // The connection drops partway through the write, so take may reject; that error is expected and
  // ignored.
  mouse.fail("unplug", { after: 6 });
  await take(other).catch(() => {});
  await expect.poll(controller.connected).toBe(false);
  const again = await bench.plug("SELKA", { granted: true });
  // After the restore and the press, the mouse looks as in the test before: it has the settings of
  // first with another stage. The interrupted write must still keep that stage out of first.
  again.firmware.restore(before);
  again.press("dpi");
  expect(await controller.connect({ request: false })).toBe(true);
  expect(controller.withOwnDpiStage(first)).toEqual(first.data);
});

test("a DPI stage that was chosen on the mouse is kept even if the mouse has refused another profile before", async () => {
  const { bench, mouse, controller, state, settings, snapshot, profileWith, take } =
    await openProfiles("SELKA");
  const first = { id: "first", name: "first", data: snapshot() };
  state.profiles.push(first);
  state.activeProfileIds.SELKA = "first";
  controller.keepProfileSlot();
  const other = profileWith((wanted) => {
    wanted.sensor.motionSync = !wanted.sensor.motionSync;
    wanted.reportRate = 250;
  });
  // The refusal leaves the other profile partly written. Taking first afterwards succeeds on the
  // same connection, so the mouse is known to hold first again and a later stage change can be
  // credited to it.
  mouse.fail("rejected", { after: 9 });
  await expect(take(other)).rejects.toThrow();
  expect([await take(first.data), controller.connected()]).toEqual([true, true]);

  mouse.unplug();
  await expect.poll(controller.connected).toBe(false);
  (await bench.plug("SELKA", { granted: true })).press("dpi");
  expect(await controller.connect({ request: false })).toBe(true);
  const { currentDpiStage } = settings();
  expect(controller.withOwnDpiStage(first).tormakMouse).toMatchObject({ currentDpiStage });
});

test("a DPI stage that was chosen just before the page closed is kept, though the mouse has another one", async () => {
  const { state, controller, snapshot } = await openProfiles("SELKA");
  const first = { id: "first", name: "first", data: snapshot() };
  state.profiles.push(first);
  state.activeProfileIds.SELKA = "first";
  controller.keepProfileSlot();
  // The fourth row is the stage with index 3. The snapshot and pagehide follow at once, without
  // waiting for the click's write to reach the mouse.
  document.querySelector<HTMLElement>("#tormakMouseDpiStages .tormak-dpi-row:nth-child(4) button")?.click();
  first.data = snapshot();
  window.dispatchEvent(new Event("pagehide"));
  expect(controller.withOwnDpiStage(first).tormakMouse).toMatchObject({ currentDpiStage: 3 });
  await controller.profileDriver.settled?.();
});

test("a mouse that can't report its macros gets them again when it reconnects, as they may have changed", async () => {
  const { mouse, bench, controller, profileWith, take } = await openProfiles("TORMAK_V2");
  const data = profileWith(({ buttons }) => {
    buttons.assignments[3] = {
      index: 3,
      type: 0x70,
      param: 0x010204,
      bytes: [0x70, 4, 2, 1],
      supported: true,
    };
    buttons.macros[3] = MACRO;
  });
  await take(data);
  const macros = () => (mouse.firmware.memory() as { macros: Record<number, Uint8Array> }).macros;
  // slice copies the bytes, because the next statement changes the same memory in place.
  const written = macros()[4]?.slice();
  // On another computer, the button gets another macro.
  macros()[4]?.set([99], 5);
  mouse.unplug();
  await expect.poll(controller.connected).toBe(false);
  const again = await bench.plug("TORMAK_V2", { firmware: "readable", granted: true });
  expect(await controller.connect({ request: false })).toBe(true);
  // The profile is the same as before, so the page must not skip the macro on the strength of its
  // own earlier write.
  await take(data);
  expect((again.memory() as { macros: Record<number, Uint8Array> }).macros[4]).toEqual(written);
});

test("the page still knows the other onboard profile's macro after it was reloaded", async () => {
  const { mouse, controller, settings, profileWith, take } = await openProfiles("TORMAK_V2");
  const withMacro = (value: number) =>
    profileWith(({ buttons }) => {
      Object.assign(buttons.assignments[3] ?? {}, { type: 0x70, param: 0x010204, bytes: [0x70, 4, 2, 1] });
      buttons.macros[3] = { name: "", contexts: [{ status: 0, type: 1, value, delay: 20 }] };
    });
  // Gives undefined when button 3 has no macro, which is how the test sees that the mouse has
  // switched to the other onboard profile.
  const shown = () => (settings().buttons.macros[3] as ContextMacro | null)?.contexts[0]?.value;
  await take(withMacro(4));
  mouse.press("profile");
  await expect.poll(shown).toBeUndefined();
  await take(withMacro(5));
  // A new session starts, as after a reload.
  await controller.selectModel("SELKA");
  await controller.selectModel("TORMAK_V2");
  expect(await controller.connect({ request: false })).toBe(true);
  // The two onboard profiles keep different macros, 5 and 4, so a mix-up between them would show
  // here or after the next press.
  expect(shown()).toBe(5);
  mouse.press("profile");
  await expect.poll(shown).toBe(4);
});

test("an active DPI stage that is off in a profile stays off", async () => {
  const { snapshot, settings, profileWith, take } = await openProfiles("TORMAK_V2");
  const first = snapshot();
  const other = profileWith((wanted) => {
    wanted.currentDpiStage = 2;
    Object.assign(wanted.dpiStages[2] ?? {}, { enabled: false });
  });
  await take(other);
  expect(settings()).toEqual(other.tormakMouse);
  // The second round starts from the first profile's stages, so the active stage must be chosen
  // and switched off anew.
  await take(first);
  await take(other);
  expect(settings()).toEqual(other.tormakMouse);
});

test("a profile can have fewer DPI stages than the active one's number", async () => {
  const { settings, profileWith, take } = await openProfiles("PB318");
  // Index 4 is the last of five stages and lies outside the next profile's two, so the mouse
  // starts the change with an active stage that the new count doesn't cover.
  await take(profileWith((wanted) => Object.assign(wanted, { dpiStageCount: 5, currentDpiStage: 4 })));
  await take(profileWith((wanted) => Object.assign(wanted, { dpiStageCount: 2, currentDpiStage: 1 })));
  expect(settings()).toMatchObject({ dpiStageCount: 2, currentDpiStage: 1 });
});

test("if the mouse refuses a setting, the profile fails and the page shows the mouse's settings", async () => {
  const { mouse, driver, settings, profileWith } = await openProfiles("TORMAK_V2");
  const data = profileWith((wanted) => Object.assign(wanted, { reportRate: 250 }));
  await driver.apply(data, { silent: true });
  expect(settings().reportRate).toBe(250);
  // With writes ignored this many times, repeated attempts can't get through either. sync then
  // rejects, and the page replaces the 250 that apply had shown with the mouse's 1000.
  mouse.fail("ignore-write", { times: 999 });
  await expect(driver.sync({ name: "", data }, { logResult: true })).rejects.toThrow();
  expect(settings().reportRate).toBe(1000);
});

test("if a Selka takes only a part of a profile, it gets the previous one back", async () => {
  const { mouse, snapshot, profileWith, take } = await openProfiles("SELKA");
  const tables = () => (mouse.memory() as { tables: object }).tables;
  const [first, before] = [snapshot(), tables()];
  const other = profileWith((settings) => {
    settings.sensor.motionSync = !settings.sensor.motionSync;
    settings.reportRate = 250;
  });
  // The polling rate is written after the DPI and sensor table.
  mouse.fail("rejected", { after: 9 });
  await expect(take(other)).rejects.toThrow("rejected the 0x06 settings write");
  // The memory has changed although the take failed, so the refusal came after something had been
  // written. Taking the earlier snapshot has to undo that.
  expect(tables()).not.toEqual(before);
  await take(first);
  expect(tables()).toEqual(before);
});

test("another device's profile is refused, and without a mouse a profile is only shown", async () => {
  const { mouse, controller, driver, snapshot, settings, profileWith, take } = await openProfiles("SELKA");
  const wanted = profileWith((settings) => Object.assign(settings, { reportRate: 250 }));
  // take gives false for a foreign layout, and also for the right layout without any settings in
  // it.
  expect(await take({ ...wanted, layout: "PB318" })).toBe(false);
  expect(await take({ layout: "SELKA" })).toBe(false);
  const before = snapshot();

  mouse.unplug();
  await expect.poll(() => controller.connected()).toBe(false);
  // If the profile is saved now, it keeps its settings.
  expect(snapshot().tormakMouse).toEqual(before.tormakMouse);
  // Without a mouse, take still gives true and the page shows 250; driver.connected tells this
  // apart from a real write.
  expect([await take(wanted), settings().reportRate, driver.connected?.()]).toEqual([true, 250, false]);
});

test("if the connection doesn't support a profile's rate, the mouse keeps its own", async () => {
  const { settings, profileWith, take } = await openProfiles("SELKA");
  await take(profileWith((wanted) => Object.assign(wanted, { reportRate: 8000 })));
  expect(settings().reportRate).toBe(1000);
});

test("a mouse that reconnects in another onboard slot keeps that slot's settings", async () => {
  const { bench, mouse, controller, snapshot, take } = await openProfiles("TORMAK_V2");
  controller.keepProfileSlot();
  const saved = snapshot();
  mouse.unplug();
  await expect.poll(() => controller.connected()).toBe(false);
  const again = await bench.plug("TORMAK_V2", { firmware: "readable", granted: true });
  const memory = () => again.memory() as { profile: number; profiles: { buttons: Uint8Array }[] };
  const chosen = memory();
  // In that profile, the back button is a right click.
  chosen.profiles[1]?.buttons.set([0x11, 0x02], 12);
  // Restoring puts the edited memory back, and the press then moves the mouse to the other slot
  // before the test connects.
  again.firmware.restore(chosen);
  again.press("profile");
  const held = structuredClone(memory().profiles);

  expect(await controller.connect({ request: false })).toBe(true);
  // This has to come before the take, or the saved settings would go to the other slot and
  // overwrite its right click. The last check compares both slots with the copy made above.
  expect(await controller.returnToProfileSlot()).toBe(true);
  await take(saved);
  expect(memory()).toMatchObject({ profile: 0, profiles: held });
});
