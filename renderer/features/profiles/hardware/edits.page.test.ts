/*
 * Checks that a user's edit ends up on the keyboard and in the profile that it was made for,
 * whatever disturbs it: lost writes, lost answers, a pulled cable, or a switch of profile or
 * keyboard. The tests work the page's own controls against a simulated keyboard, tell it how to
 * fail, and then read its memory. Many of them unplug the keyboard and plug it in again at the
 * end, because it gets its profile when it connects, so its memory then shows what the profile
 * holds. Timers are fake, so waits go through `passing` or `until`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import { member } from "../../../core/stored";
import { pause } from "../../../devices/hid/pause";
import { passing, until } from "../../../studio/test/time";
import { stableProfileJson } from "../signatures";
import { ALUMINIUM, OV75, openKeyboardDesk } from "../test/keyboard-desk";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

type Desk = Awaited<ReturnType<typeof openKeyboardDesk>>;

/**
 * The selection is written straight into the state instead of clicking a key, so the keyboard is
 * drawn again by hand. The section is opened first, since the controls belong to it.
 */
function select({ state, page, indexOf }: Desk, section: string, code: string): void {
  page.navigation.setTab(section);
  state.selected = new Set([indexOf(code)]);
  page.heWorkspace.renderKeyboard();
}

function slide(slider: HTMLInputElement, value: number): void {
  slider.value = String(value);
  // Setting `value` from code fires no event, so the page would not notice the new value without
  // this one.
  slider.dispatchEvent(new Event("input"));
}

/**
 * The key map and SOCD sections both show their shortcuts in `axisBars`, so open the section
 * first. The label must match as a whole, and a label that isn't there gives null.
 */
function shortcut({ dom }: Desk, label: string): Element | null {
  return (
    [...dom.axisBars.querySelectorAll("button")].find(({ textContent }) => textContent === label) ?? null
  );
}

/** Changes a key like a user. Returns the control to press last. */
type Change = (desk: Desk, code: string, value: number) => Element | null;

/** Two changes in each section, and what the keyboard stores after both. */
const CHANGES: [section: string, Change, after: (memory: Memory) => unknown, expected: unknown][] = [
  [
    "key map",
    (desk, code, value) => {
      select(desk, "keymap", code);
      // The value only picks one of two choices here: 3 gives Tab, stored as 0x2b, and 4 gives
      // Esc, stored as 0x29.
      return shortcut(desk, value === 3 ? "Tab" : "Esc");
    },
    ({ keys }) => [keys.KeyR?.base, keys.KeyF?.base],
    [
      [0, 0x2b, 0, 0],
      [0, 0x29, 0, 0],
    ],
  ],
  [
    "triggers",
    (desk, code, value) => {
      select(desk, "trigger", code);
      slide(desk.dom.triggerTravel, value);
      // The button is returned instead of clicked, so that each test can press it at the moment it
      // needs.
      return desk.dom.applyTriggerButton;
    },
    ({ keys }) => [keys.KeyR?.trigger.actuation, keys.KeyF?.trigger.actuation],
    [3, 4],
  ],
  [
    "deadband",
    (desk, code, value) => {
      select(desk, "performance", code);
      slide(desk.dom.deadbandTop, value);
      return desk.dom.applyDeadbandButton;
    },
    ({ keys }) => [keys.KeyR?.deadband.top, keys.KeyF?.deadband.top],
    [3, 4],
  ],
  [
    "key colors",
    (desk, code, value) => {
      const { lightingPalette: palette } = desk.dom;
      select(desk, "lighting", code);
      // The click only picks a color, and the Apply button below writes it. With 3 the color is
      // #7c3cff, which the keyboard stores as 0x7c, 0x3c, 0xff.
      palette.querySelector<HTMLElement>(`[data-swatch="${value === 3 ? "#7c3cff" : "#4aa3ff"}"]`)?.click();
      return palette.querySelector('[data-lighting-action="apply"]');
    },
    ({ keys }) => [keys.KeyR?.colors[0], keys.KeyF?.colors[0]],
    [
      [0x7c, 0x3c, 0xff],
      [0x4a, 0xa3, 0xff],
    ],
  ],
  [
    "SOCD",
    (desk, _code, value) => {
      // SOCD rules don't depend on the selected key, so the code is ignored and the two changes
      // are two rules: WASD gives the keys A and D, 4 and 7, and Arrows gives left and right, 0x50
      // and 0x4f.
      desk.page.navigation.setTab("socd");
      return shortcut(desk, value === 3 ? "WASD" : "Arrows");
    },
    ({ socd }) => [socd.on, ...socd.rules.slice(0, 2).map((rule) => rule?.keys)],
    [true, [4, 7], [0x50, 0x4f]],
  ],
];

test.each(CHANGES)(
  "%s: a change that the keyboard loses is written again, even if another one follows at once",
  async (_section, change, after, expected) => {
    const desk = await openKeyboardDesk();
    const { press, memory } = desk;
    // Compares as text, because `until` needs a condition that can be false for a while, not an
    // expectation that throws.
    const isStored = () => stableProfileJson(after(memory())) === stableProfileJson(expected);
    const before = memory();
    desk.keyboard.fail("forgotten-write");
    await passing(press(change(desk, "KeyR", 3)));
    await passing(new Promise((resolve) => setTimeout(resolve, 700)));
    // Proves that the first change was really lost. Otherwise the test would pass without anything
    // being written again.
    expect(memory()).toEqual(before);
    // The second change comes while the first is still missing, and `isStored` needs both of them.
    await passing(press(change(desk, "KeyF", 4)));
    await until(isStored);
    // The profile has both too.
    desk.keyboard.unplug();
    await desk.plugAgain();
    expect(after(memory())).toEqual(expected);
  },
);

test("a lost change is written again even if it waited for a slow one during an earlier change's check", async () => {
  const desk = await openKeyboardDesk();
  const { press, memory, page, dom } = desk;
  const change = (code: string, value: number) => {
    select(desk, "trigger", code);
    slide(dom.triggerTravel, value);
    return press(dom.applyTriggerButton);
  };
  // This change arrives normally. It is here so that its check is still to come when the next
  // change is made.
  await passing(change("KeyR", 3));
  // Holds the keyboard's turn for 3 seconds without being awaited, so the next change has to queue
  // behind it.
  void page.keymap.inDeviceTurn(() => pause(3000));
  desk.keyboard.fail("forgotten-write");
  await passing(change("KeyF", 4));
  // Long enough for the slow turn, the lost write and the check that finds the loss.
  await passing(pause(10_000));
  expect(memory().keys.KeyF?.trigger.actuation).toBe(4);
});

/**
 * Used both to catch the moment when a transfer is under way and to know that it is over.
 */
const isBusy = ({ state, page }: Desk) => state.profileBusy || page.readIn.settingsAreMixed();

test.each<[when: string, begin: (desk: Desk) => unknown]>([
  ["connects", (desk) => desk.plugAgain()],
  ["gets another profile", ({ profiles }) => profiles.selectLocalProfile("other")],
  [
    "gets a lost change again",
    async (desk) => {
      desk.keyboard.fail("forgotten-write");
      select(desk, "keymap", "KeyF");
      await desk.press(shortcut(desk, "Tab"));
    },
  ],
])("an edit made while the keyboard %s is kept", async (when, begin) => {
  const desk = await openKeyboardDesk();
  const { profiles, state, dom, memory, press } = desk;
  const settings = profiles.snapshotProfileState();
  // Differs from the first profile only in SOCD power, so its trigger values are those from before
  // the edit.
  state.profiles.push({ id: "other", name: "Other", data: { ...settings, socdPower: true } });
  if (when === "connects") desk.keyboard.unplug();
  // Not awaited, so that the edit below falls in the middle of it.
  begin(desk);
  // The connection is part of the condition because in the first case the keyboard starts out
  // unplugged.
  await until(() => state.connected && isBusy(desk));
  select(desk, "trigger", "KeyR");
  slide(dom.triggerTravel, 3);
  void press(dom.applyTriggerButton);
  // If the keyboard were idle by now, the test would prove nothing about edits during a transfer.
  expect(isBusy(desk)).toBe(true);

  const actuation = () => memory().keys.KeyR?.trigger.actuation;
  // Both conditions are needed: the keyboard can have the value before the task has ended and the
  // profile is saved.
  await until(() => actuation() === 3 && !isBusy(desk));
  desk.keyboard.unplug();
  await desk.plugAgain();
  // A profile without the edit would have put the old value back at this connection.
  expect(actuation()).toBe(3);
});

test("an edit belongs to the profile that it was made for, even if it had to wait for the keyboard", async () => {
  const { profiles, state, dom, keyboard } = await openKeyboardDesk();
  state.profiles.push({ id: "other", name: "Other", data: profiles.snapshotProfileState() });
  const choose = (effect: string) =>
    [...dom.lightModes.querySelectorAll("button")].find(({ textContent }) => textContent === effect)?.click();
  const effects = () => state.profiles.map(({ data }) => member(data.lighting, "mode"));
  const [before] = effects();

  // Keeps the profiles busy for 130 ms. The effect is chosen at once and has to wait, and the
  // switch is requested 30 ms later, while it is still waiting.
  void profiles.whileProfileBusy(() => pause(130));
  choose("Laser");
  await passing(pause(30));
  expect(await passing(profiles.selectLocalProfile("other"))).toBe(true);
  const [laser] = effects();
  // Only the first profile has the new effect. If the edit went to the profile that is active when
  // its turn comes, the second one would have it.
  expect([laser === before, effects()]).toEqual([false, [laser, before]]);

  // Now the switch itself fails, because the keyboard refuses the writes.
  keyboard.fail("refuse-write", { times: 12 });
  const choice = profiles.selectLocalProfile(state.profiles[0]?.id ?? "");
  await until(() => state.profileBusy);
  choose("Neon");
  expect(await passing(choice)).toBe(false);
  await passing(pause(1000));
  // The effect that was chosen during the failed switch is in neither profile, so both still have
  // what they had before it.
  expect(effects()).toEqual([laser, before]);
});

test("a file that is chosen while the keyboard gets another profile is imported", async () => {
  const desk = await openKeyboardDesk();
  const { profiles, state, dom, memory } = desk;
  const settings = profiles.snapshotProfileState();
  state.profiles.push({ id: "other", name: "Other", data: settings });
  // The `files` of an input accept only a `FileList`, which a script can get from a
  // `DataTransfer`.
  const files = new DataTransfer();
  files.items.add(new File([JSON.stringify({ ...settings, socdPower: true })], "mine.json"));
  void profiles.selectLocalProfile("other");
  // The file must be chosen during the switch, so that `importProfile` has to wait for the device
  // to settle.
  await until(() => isBusy(desk));
  dom.importProfileInput.files = files.files;
  dom.importProfileInput.dispatchEvent(new Event("change", { bubbles: true }));
  await until(() => state.log.some(({ message }) => message === "Profile imported"));
  // The settings go to the profile that is active after the wait, and reach the keyboard too.
  expect([memory().socd.on, state.activeProfileId]).toEqual([true, "other"]);
});

test("a keyboard that is waiting for its profile during an import gets the imported one", async () => {
  const desk = await openKeyboardDesk();
  const { profiles, state, memory } = desk;
  const file = new File(
    [JSON.stringify({ ...profiles.snapshotProfileState(), socdPower: true })],
    "mine.json",
  );
  // Not awaited, because the request below must arrive while the import is still running.
  const importing = profiles.importProfile(file);
  await until(() => isBusy(desk));
  // Asks for the current profile before the import has saved its settings. If these older settings
  // were written after the import, they would undo it on the keyboard.
  await passing(profiles.reconcileActiveProfileAfterHydration(profiles.currentProfile()));
  await passing(importing);
  expect([memory().socd.on, state.profiles[0]?.data.socdPower]).toEqual([true, true]);
});

test("values that weren't applied yet survive when the keyboard gets a lost change again", async () => {
  const desk = await openKeyboardDesk();
  const { state, dom, memory, press } = desk;
  desk.keyboard.fail("forgotten-write");
  select(desk, "keymap", "KeyF");
  await passing(press(shortcut(desk, "Tab")));
  select(desk, "trigger", "KeyR");
  // Moved but not applied. Writing the lost key mapping again must not set the slider back, since
  // the Apply button pressed afterwards takes its value from there.
  slide(dom.triggerTravel, 3);
  await until(() => state.log.some(({ message }) => message === "Key mapping written again"));
  await passing(press(dom.applyTriggerButton));
  expect(memory().keys.KeyR?.trigger.actuation).toBe(3);
});

test.each(CHANGES)(
  "%s: the profile keeps a change that the keyboard loses twice, also if the user makes other changes",
  async (_section, change, after, expected) => {
    const desk = await openKeyboardDesk();
    const { keyboard, page, press, memory, state } = desk;
    const before = memory();
    // Puts the whole memory back to the start. It restores a clone, so that `before` stays intact
    // for the later losses and comparisons.
    const lose = () => keyboard.firmware.restore(structuredClone(before));
    const hasLogged = (words: string) => state.log.some(({ message }) => message.includes(words));
    await passing(press(change(desk, "KeyR", 3)));
    lose();
    // The first loss leads to another write, and the second one makes the page report that the
    // change isn't kept. Each wait makes sure that the next step meets the right stage.
    await until(() => hasLogged("written again"));
    lose();
    await until(() => hasLogged("not kept"));
    // The keyboard no longer has the first change at this point, so only the profile can bring it
    // back.
    expect(after(memory())).toEqual(after(before));
    await passing(press(change(desk, "KeyF", 4)));
    await passing(page.readIn.readDevice());
    // Pressing a different change and reading the device brings both back, not only the newer one.
    expect(after(memory())).toEqual(expected);
    // Everything is lost once more, so the values after the connection must come from the profile.
    lose();
    keyboard.unplug();
    await desk.plugAgain();
    expect(after(memory())).toEqual(expected);
  },
);

test("what wasn't applied doesn't change the next profile", async () => {
  const desk = await openKeyboardDesk();
  const { dom, state, page, press, profiles, memory } = desk;
  const data = profiles.snapshotProfileState();
  // The keys are the up and down arrows, 0x52 and 0x51. The keyboard stores `model` as the rule's
  // mode.
  const arrows = { index: 0, keyCode1: 0x52, keyCode2: 0x51, model: 1 };
  state.profiles.push({ id: "next", name: "Next", data: { ...data, socdPower: true, socdList: [arrows] } });
  page.navigation.setTab("socd");
  await passing(page.socd.applySocdPower(true));
  // Starts a rule without applying it. Together with the deadband slider below, this leaves two
  // unfinished edits when the profile changes.
  await passing(press(dom.newSocdButton));
  page.navigation.setTab("performance");
  slide(dom.deadbandTop, 4);
  expect(await passing(profiles.selectLocalProfile("next"))).toBe(true);
  slide(dom.deadbandBottom, 2);
  // Both Apply buttons are pressed in the next profile, so leftovers of the earlier edits would be
  // written now.
  await passing(press(dom.applyDeadbandButton, dom.applySocdButton));
  // The top value of 4 was dropped with the old profile, and only the bottom value that was set
  // after the switch is stored.
  expect(memory().keys.KeyF?.deadband).toEqual({ top: 0, bottom: 2 });
  // Still the rule of the next profile, not the one that was started before.
  expect(memory().socd.rules[0]).toEqual({ mode: 1, keys: [0x52, 0x51] });
});

test.each<[button: string, of: (desk: Desk) => Element | null]>([
  ["Read Device", ({ dom }) => dom.readDeviceButton],
  ["Read Deadband", ({ dom }) => dom.readDeadbandButton],
])("a change that the keyboard loses comes back, even if the user clicks %s then", async (_name, of) => {
  const desk = await openKeyboardDesk();
  const { dom, page, press, memory, profiles, indexOf } = desk;
  page.navigation.setTab("performance");
  // The test selects no key, and KeyF serves as a sample of the keys that get the value.
  slide(dom.deadbandTop, 4);
  desk.keyboard.fail("forgotten-write");
  await passing(press(dom.applyDeadbandButton));
  await passing(pause(700));
  // The button is pressed while the keyboard still has 0, so the reading meets the old value.
  expect(memory().keys.KeyF?.deadband.top).toBe(0);
  await passing(press(of(desk)));
  await passing(pause(9000));
  const saved = profiles.currentProfile()?.data.deadband as { index: number; deadbandTop: number }[];
  const ofF = saved.find(({ index }) => index === indexOf("KeyF"));
  // Keyboard, saved profile and slider must agree. If the reading counted as the user's choice, 0
  // would replace the 4 in the profile and on the page.
  expect([memory().keys.KeyF?.deadband.top, ofF?.deadbandTop, dom.deadbandTop.value]).toEqual([4, 4, "4"]);
});

test("a lost change comes back even if the user has clicked Read Deadband some changes earlier", async () => {
  const desk = await openKeyboardDesk();
  const { dom, page, press, memory } = desk;
  page.navigation.setTab("performance");
  const change = async (value: number) => {
    slide(dom.deadbandTop, value);
    await passing(press(dom.applyDeadbandButton));
  };
  await change(1);
  // Clicked only once, after the first change. It must have no influence on the loss that comes
  // four changes later.
  dom.readDeadbandButton.click();
  for (const value of [2, 3, 4, 5]) {
    await passing(pause(1000));
    // Only the last change is lost. The keyboard then still holds 4, which must not be taken for
    // the wanted value.
    if (value === 5) desk.keyboard.fail("forgotten-write");
    await change(value);
  }
  await passing(pause(9000));
  expect([memory().keys.KeyF?.deadband.top, dom.deadbandTop.value]).toEqual([5, "5"]);
});

test.each(CHANGES)(
  "%s: a change survives if the cable is out for a moment while it is written",
  async (_section, change, after, expected) => {
    const desk = await openKeyboardDesk();
    const { press, memory, keyboard, state } = desk;
    await passing(press(change(desk, "KeyF", 4)));
    keyboard.fail("unplug", { after: 1 });
    // Not awaited, because the keyboard goes away during this write and comes back only below.
    const pressed = press(change(desk, "KeyR", 3));
    await until(() => !state.connected);
    await desk.plugAgain();
    await passing(pressed);
    // KeyF was stored before the interruption and KeyR was being written during it, so this needs
    // both.
    expect(after(memory())).toEqual(expected);
  },
);

test.each(CHANGES)(
  "%s: changes survive if the user opens another keyboard while they are written",
  async (_section, change, after, expected) => {
    const desk = await openKeyboardDesk();
    const { bench, press, memory, keyboard, page } = desk;
    // The second keyboard is connected beforehand, so that the page can switch to it in the middle
    // of the writes.
    await passing(bench.plug(ALUMINIUM, { granted: true }));
    // The first write waits for an answer that never comes, which leaves time to switch keyboards
    // while both changes are unfinished.
    keyboard.fail("lose-reply");
    const pressed = [press(change(desk, "KeyF", 4)), press(change(desk, "KeyR", 3))];
    await passing(pause(50));
    // Goes to the other keyboard and back, so the expected memory is that of the keyboard on which
    // the changes were made.
    for (const model of [ALUMINIUM, OV75])
      expect(await passing(page.connection.switchKeyboardTo("he-keyboard", model))).toBe(true);
    await passing(Promise.all(pressed));
    expect(after(memory())).toEqual(expected);
  },
);

test("all triggers stay reset if the user opens another keyboard while the reset waits for its answer", async () => {
  const desk = await openKeyboardDesk();
  const { bench, press, memory, keyboard, page, dom } = desk;
  const actuation = () => memory().keys.KeyF?.trigger.actuation;
  // Read before any change, as the value that the reset must bring back.
  const standard = actuation();
  await passing(bench.plug(ALUMINIUM, { granted: true }));
  select(desk, "trigger", "KeyF");
  slide(dom.triggerTravel, 4);
  await passing(press(dom.applyTriggerButton));
  // KeyF must first differ from its standard value, or a reset that was lost could not be told
  // from one that worked.
  expect(actuation()).toBe(4);
  keyboard.fail("lose-reply");
  const pressed = press(dom.resetAllTriggerButton, dom.resetAllTriggerButton);
  // The answer to the reset is lost, so after 50 ms it is still waiting when the keyboards are
  // switched.
  await passing(pause(50));
  for (const model of [ALUMINIUM, OV75])
    expect(await passing(page.connection.switchKeyboardTo("he-keyboard", model))).toBe(true);
  await passing(pressed);
  expect(actuation()).toBe(standard);
});

test("Read Device doesn't read another keyboard that has replaced this one", async () => {
  const desk = await openKeyboardDesk();
  const { dom, memory, press, profiles } = desk;
  select(desk, "keymap", "KeyF");
  await passing(press(shortcut(desk, "Tab")));
  // Not awaited: the keyboard is replaced 150 ms later, while the reading is still going on.
  const reading = press(dom.readDeviceButton);
  await passing(pause(150));
  desk.keyboard.unplug();
  // This keyboard still has factory settings.
  await desk.plugAgain({ firmware: "3.21.08" });
  await passing(reading);
  await until(() => !isBusy(desk));
  // The replacement got Tab from the profile. If the reading had gone on with it, its factory
  // mapping would have replaced Tab in the profile.
  expect(memory().keys.KeyF?.base).toEqual([0, 0x2b, 0, 0]);
  expect(profiles.currentProfile()?.data.needsDeviceSeed).toBeFalsy();
});
