/*
 * Runs the keyboard feature against a simulated board and checks three places: the page, the
 * board's memory and what gets saved. The tests cover changes made on either side, lost answers,
 * refused writes, a sleeping board and old macro data. Each test starts with `connect`, which
 * plugs in a board, replaces the profile controller with stubs and returns helpers for reading
 * those places. Time is faked, so the regular checks of the session run as a test advances the
 * clock; 2000 ms covers at least one 1500 ms poll of a PRO board.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../simulator/firmware";
import type { ProfileController } from "../../core/controllers";
import type { StudioDom } from "../../core/dom";
import type { MechanicalLightingState } from "../../devices/mechanical-manager";
import * as rProReceivers from "../../devices/r-pro-keyboard/r-pro-receiver";
import { openTestBench } from "../../studio/test/bench";
import { passing, until } from "../../studio/test/time";
import { wireMechanicalKeyboard } from "../../studio/wiring/mechanical-keyboard";
import { createMechanicalKeyboardController } from ".";
import { buttonIn } from "./test/connected-keyboard";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Opens the studio with the given board and ends on the Settings tab, so a test that depends on
 * another tab has to switch first. The returned save mock may already hold calls from connecting,
 * which is why tests that count saves clear it.
 */
async function connect(modelKey: string, options?: PlugOptions) {
  const saveActiveProfile = vi.fn();
  const studio = await openTestBench((opened) => ({
    mechanical: createMechanicalKeyboardController(wireMechanicalKeyboard(opened)),
    rProReceivers,
    profiles: {
      saveActiveProfile,
      persistProfiles: () => {},
      profileWorkEnded: async () => {},
      activateProfileForLayout: async () => ({}),
      reconcileActiveProfileAfterHydration: async () => true,
      rememberConnectedPeripheral: () => true,
      syncProfileAuthPlacement: () => {},
    } as unknown as ProfileController,
  }));
  const { bench, page, dom, state } = studio;
  const keyboard = await passing(bench.plug(modelKey, options));
  bench.choose(modelKey);
  expect(await passing(page.connection.connectDevice()), state.log[0]?.detail).toBe(true);
  page.mechanical?.setTab("settings");
  /** Moves a switch on the board, which the board doesn't report. */
  const move = (place: number, value: number) => {
    // Changes one byte in a copy of the whole memory and loads that copy back, so nothing passes
    // through the page or the board's keys.
    const memory = structuredClone(keyboard.memory()) as { functions: Uint8Array };
    memory.functions[place] = value;
    keyboard.firmware.restore(memory);
  };
  const functions = () => (keyboard.memory() as { functions: Uint8Array }).functions;
  return {
    ...studio,
    keyboard,
    functions,
    move,
    saveActiveProfile,
    wait: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
    brightness: () => dom.mechanicalBrightness.value,
    // Returns the detail of the first match. The tests read a later message with the same title
    // this way, so they rely on newer entries coming first in the log.
    told: (message: string) => state.log.find((entry) => entry.message === message)?.detail,
  };
}

describe("a change made on the keyboard itself", () => {
  test("is noticed on a PRO board and saved", async () => {
    const { keyboard, wait, brightness, told, saveActiveProfile, dom } = await connect("OV75PROV2");
    saveActiveProfile.mockClear();
    // Several polls pass without a key press, which shows that reading an unchanged board isn't
    // taken for a change.
    await wait(5000);
    expect([brightness(), told("Changed on the keyboard")]).toEqual(["85", undefined]);
    keyboard.press("Fn+ArrowUp");
    await wait(2000);
    expect([brightness(), told("Changed on the keyboard")]).toEqual(["75", "lighting"]);
    // One press lowers the brightness from 85 to 75 and leads to one save, not one for each poll.
    expect(saveActiveProfile).toHaveBeenCalledOnce();
    keyboard.press("Fn+KeyS");
    // Two changes of different kinds before the next poll have to end up in a single message that
    // names both.
    keyboard.press("Fn+PageUp");
    await wait(2000);
    expect([dom.proMacMode.checked, told("Changed on the keyboard")]).toEqual([true, "Knob Light, settings"]);
  });

  test("doesn't bring along a speed that its effect doesn't use, and that may be another profile's", async () => {
    const { keyboard, move, wait, page } = await connect("OV75PROV2");
    const light = () => {
      const saved = page.mechanical?.profileDriver.snapshot()?.mechanical;
      return (saved as { lighting: MechanicalLightingState }).lighting;
    };
    const { speed } = light();
    // Places in the board's function bytes, except the first, which is the effect's value.
    const [STATIC, EFFECT, SPEED] = [4, 2, 4];
    move(EFFECT, STATIC);
    move(SPEED, 0);
    // The moved bytes alone aren't what is tested: the press makes a real change of brightness,
    // and the speed of 0 must not be saved with it.
    keyboard.press("Fn+ArrowUp");
    await wait(2000);
    expect(light()).toMatchObject({ mode: STATIC, brightness: 75, speed });
  });

  test("is reported by an R-Pro board; a newer edit on the page stays", async () => {
    const { keyboard, wait, brightness, told, dom, page, saveActiveProfile } = await connect("VO61RPRO");
    saveActiveProfile.mockClear();
    keyboard.press("Fn+ArrowUp");
    keyboard.press("Fn+ArrowUp");
    await wait(700);
    // This board starts at 120 and each press takes off 10, so two presses give 100. They share
    // one save, and unlike on the PRO board no message is logged.
    expect([brightness(), told("Changed on the keyboard")]).toEqual(["100", undefined]);
    expect(saveActiveProfile).toHaveBeenCalledOnce();

    page.mechanical?.setTab("lighting");
    keyboard.press("Fn+ArrowUp");
    // In the first half of the test a press was on the page within 700 ms. The edit comes after
    // 480 ms, so the two can overlap, and the older value from the board must not replace the
    // newer 30.
    await wait(480);
    dom.mechanicalBrightness.value = "30";
    // Setting a value from code fires no event, so the test sends the one that a moving slider
    // would.
    dom.mechanicalBrightness.dispatchEvent(new Event("input"));
    await wait(100);
    expect(brightness()).toBe("30");
    await wait(3000);
    // After three more seconds page and board must agree, so the edit has also been written and
    // not just displayed.
    expect([brightness(), (keyboard.memory() as { functions: Uint8Array }).functions[3]]).toEqual(["30", 30]);
  });

  // Over the receiver the session reads the switch on the Settings tab only, to spare the battery.
  // The second row therefore expects the page to stay on Windows and nothing to be saved.
  test.each([
    ["by its cable", {}, "lighting", "Mac"],
    ["by its receiver", { link: "receiver" }, "lighting", "Windows"],
    ["by its receiver, with its settings on screen", { link: "receiver" }, "settings", "Mac"],
  ])("the Mac/Windows switch of a board that is connected %s", async (_how, options, tab, mode) => {
    const { move, wait, dom, page, saveActiveProfile } = await connect("OV87RPRO", options);
    const shown = () => /Current mode: (\w+)/.exec(dom.mechanicalPhysicalGuide.textContent)?.[1];
    expect(shown()).toBe("Windows");
    page.mechanical?.setTab(tab);
    saveActiveProfile.mockClear();
    // Place 39 holds the Mac mode. The wait of 3000 ms is longer than the 2000 ms between two
    // checks of the switch.
    move(39, 1);
    await wait(3000);
    expect([shown(), saveActiveProfile.mock.calls.length]).toEqual([mode, mode === "Mac" ? 1 : 0]);
  });

  test("is saved whenever it is made, also just before the Mac/Windows switch is checked", async () => {
    const { keyboard, wait, dom, saveActiveProfile } = await connect("OV87RPRO");
    for (let presses = 1; presses <= 8; presses += 1) {
      saveActiveProfile.mockClear();
      keyboard.press("Fn+MetaLeft");
      // The switch is checked every 2000 ms, so each round of 2250 ms moves the press 250 ms
      // further into that interval. Eight presses cover all of it (8 × 250 = 2000), including the
      // moment just before a check. Each must be saved once, whether the board's report or the
      // check finds it first.
      await wait(2250);
      expect([dom.proWinLock.checked, saveActiveProfile.mock.calls.length]).toEqual([presses % 2 === 1, 1]);
    }
  });

  test("is shown even if an R-Pro board's first answer gets lost", async () => {
    const { keyboard, wait, brightness } = await connect("VO61RPRO");
    // Armed before the press, so that the fault hits the exchange that follows it. One press from
    // 120 must still show 110.
    keyboard.fail("lose-reply");
    keyboard.press("Fn+ArrowUp");
    await wait(10_000);
    expect(brightness()).toBe("110");
  });

  test.each(["OV75PROV2", "OV87RPRO"])(
    "belongs to the profile that was active, even if another is chosen at once: %s",
    async (modelKey) => {
      const { keyboard, brightness, page, saveActiveProfile } = await connect(modelKey);
      const before = Number(brightness());
      saveActiveProfile.mockClear();
      keyboard.press("Fn+ArrowUp");
      // No time is given to a regular poll here. Waiting for the driver to settle must itself
      // collect the press, or the change would be credited to the next profile.
      await passing(Promise.resolve(page.mechanical?.profileDriver.settled?.()));
      expect([Number(brightness()), saveActiveProfile.mock.calls.length]).toEqual([before - 10, 1]);
    },
  );

  test("belongs to the profile that was active, even if the user has changed the light since", async () => {
    const { keyboard, dom, page } = await connect("OV75PROV2");
    keyboard.press("Fn+KeyS");
    dom.mechanicalBrightness.value = "30";
    dom.mechanicalBrightness.dispatchEvent(new Event("input"));
    const driver = page.mechanical?.profileDriver;
    await passing(Promise.resolve(driver?.settled?.()));
    // The brightness comes from the page and the Mac mode from the board; neither may push the
    // other out of the snapshot.
    expect(driver?.snapshot()?.mechanical).toMatchObject({
      lighting: { brightness: 30 },
      settings: { macMode: true },
    });
  });

  test("waits until the studio is visible again", async () => {
    const { keyboard, wait, brightness, page } = await connect("OV75PROV2");
    page.mechanical?.setBackgrounded(true);
    // Lets requests that are already running end, so that the count taken next stays comparable.
    await wait(100);
    const { exchanges } = keyboard;
    keyboard.press("Fn+ArrowUp");
    await wait(10_000);
    // The equal count of exchanges shows that the board wasn't asked at all in ten seconds, not
    // merely that the page hid the answer.
    expect([brightness(), keyboard.exchanges]).toEqual(["85", exchanges]);
    page.mechanical?.setBackgrounded(false);
    await wait(2000);
    expect(brightness()).toBe("75");
  });
});

test("a keyboard that its receiver has lost is disconnected, and the page says how to wake it", async () => {
  const { keyboard, wait, state, dom, page } = await connect("OV87RPRO", { link: "receiver" });
  page.mechanical?.setTab("lighting");
  // Allows up to six rounds of two seconds and arms the fault again in each, because one lost link
  // need not end the connection.
  for (let reads = 0; reads < 6 && state.connected; reads += 1) {
    keyboard.fail("link-down");
    await wait(2000);
  }
  expect(state.connected).toBe(false);
  expect(dom.gateStatus.textContent).toContain("press a key to wake it");
});

test("an edit doesn't delay the advice to wake a sleeping keyboard, which keeps its own effect", async () => {
  const { keyboard, wait, dom, page } = await connect("OV87RPRO", { link: "receiver" });
  page.mechanical?.setTab("lighting");
  const shown = () => dom.mechanicalLightModes.querySelector(".is-active")?.textContent;
  // Noted before the edit. Ripple doesn't reach the sleeping board, so after reconnecting the page
  // must return to this effect.
  const effect = shown();
  keyboard.fail("link-down", { times: 20 });
  buttonIn(dom.mechanicalLightModes, "Ripple").click();
  expect(shown()).toBe("Ripple");
  await wait(9000);
  expect(dom.gateStatus.textContent).toContain("press a key to wake it");
  // The keyboard wakes up, and the page connects it again.
  await until(() => shown() === effect, 60_000);
});

test("a factory reset isn't mistaken for a change on the keyboard", async () => {
  const { keyboard, wait, state, told } = await connect("OV75PROV2");
  // Sets the flag by hand instead of running a reset. While it is set, `lightingEditPending`
  // returns true, and the polls within the next four seconds must not log a change.
  state.profileBusy = true;
  keyboard.press("Fn+ArrowUp");
  await wait(4000);
  expect(told("Changed on the keyboard")).toBeUndefined();
});

function choose(control: HTMLInputElement | HTMLSelectElement, value: string, event = "change"): void {
  // A select keeps only a value that it has an option for; with any other it becomes empty.
  control.value = value;
  control.dispatchEvent(new Event(event));
}

describe("settings", () => {
  test("quick changes of several settings are all kept", async () => {
    const { dom, functions, told } = await connect("OV75PROV2");
    dom.proMacMode.click();
    dom.proWinLock.click();
    choose(dom.proScanDelay, "5");
    choose(dom.mechanicalSleepTime, "600");
    // All four changes are made without waiting in between. The message for the last one marks the
    // point at which the earlier writes should be done too.
    await until(() => told("Keyboard setting applied") === "Auto sleep · 10 minutes");
    const held = functions();
    // The sleep time takes two bytes, the low one first: 600 is stored as 88 and 2, since 88 + 2 ×
    // 256 = 600.
    expect([held[39], held[40], held[42], (held[46] ?? 0) + 256 * (held[47] ?? 0)]).toEqual([1, 1, 5, 600]);
    expect([dom.proMacMode.checked, dom.proWinLock.checked, dom.proScanDelay.value]).toEqual([
      true,
      true,
      "5",
    ]);
  });

  test("while two changes of one setting are written, the page shows the newer one", async () => {
    const { dom, told } = await connect("OV75PROV2");
    // Collects each value seen while waiting, so that even a brief return to 5 during the first
    // write would fail the test.
    const shown = new Set<string>();
    choose(dom.proScanDelay, "5");
    choose(dom.proScanDelay, "1");
    await until(() => {
      shown.add(dom.proScanDelay.value);
      return told("Keyboard setting applied") === "Key delay · 1";
    });
    expect([...shown]).toEqual(["1"]);
  });

  test("a refused setting is reported, and the page shows the real one", async () => {
    const { dom, keyboard, told } = await connect("OV75PROV2");
    dom.proMacMode.focus();
    // Refuses up to nine writes, so that trying again doesn't help either.
    keyboard.fail("refuse-write", { times: 9 });
    dom.proMacMode.click();
    await until(() => told("OV75 Pro V2 action failed"));
    // The click ticks the box at once, so it has to be unticked again after the refusal. The focus
    // must survive the redraw, or keyboard users would lose their place.
    expect([dom.proMacMode.checked, document.activeElement]).toEqual([false, dom.proMacMode]);
  });

  test("older firmware accepts a sleep time but never reports it, and the first PRO firmware has none", async () => {
    const older = await connect("OVR61", { firmware: "older" });
    choose(older.dom.mechanicalSleepTime, "600");
    await until(() => older.saveActiveProfile.mock.calls.length > 0);
    // Leaves time for later readings. This firmware doesn't report the sleep time, and such a
    // reading must not wipe the 600 from the page.
    await older.wait(2000);
    expect((older.keyboard.memory() as { sleep: number }).sleep).toBe(600);
    expect(older.dom.mechanicalSleepTime.value).toBe("600");

    const { dom } = await connect("OV75PROV2", { firmware: "first" });
    expect([dom.mechanicalSleepTime.disabled, dom.proDeepSleepTime.disabled]).toEqual([true, true]);
    expect(dom.mechanicalSleepTime.closest("label")?.querySelector("small")?.hidden).toBe(false);
  });

  test("an R Series board stores the sleep time, and the list shows unusual times too", async () => {
    const { dom, keyboard, saveActiveProfile } = await connect("OVR61");
    const sleep = () => (keyboard.memory() as { sleep: number }).sleep;
    expect([sleep(), dom.mechanicalSleepTime.value]).toEqual([300, "300"]);
    saveActiveProfile.mockClear();
    choose(dom.mechanicalSleepTime, "1800");
    await until(() => saveActiveProfile.mock.calls.length > 0);
    // Checked right after the save without another wait, so the board must have the value by the
    // time the profile is saved.
    expect(sleep()).toBe(1800);
  });
});

// The board carries out the request and only its answer is missing. The second row also loses the
// next answer, so a single further exchange isn't enough to learn the outcome.
describe.each([
  ["only the answer to it is lost", 1],
  ["the answer to it and the next one are lost", 2],
])("a change is on the keyboard and in the profile, and nothing has failed, if %s:", (_loss, times) => {
  test.each([
    ["brightness", "lighting", ({ mechanicalBrightness }) => choose(mechanicalBrightness, "2", "input")],
    ["action", "keymap", ({ mechanicalKeymapActions }) => buttonIn(mechanicalKeymapActions, "Mute").click()],
    ["sleep time", "settings", ({ mechanicalSleepTime }) => choose(mechanicalSleepTime, "1800")],
  ] satisfies [string, string, (dom: StudioDom) => void][])("%s", async (_what, tab, change) => {
    const { dom, page, keyboard, told, wait, saveActiveProfile } = await connect("OVR61");
    page.mechanical?.setTab(tab);
    // An action needs a selected key; the other two rows don't depend on this click.
    dom.mechanicalKeyboardCanvas.querySelector<HTMLElement>(".keycap")?.click();
    // Lets the traffic from the tab change and the click end, so that the fault hits the change
    // under test and the copy of the memory is taken at rest.
    await wait(2000);
    const before = JSON.stringify(keyboard.memory());
    saveActiveProfile.mockClear();
    keyboard.fail("lose-reply", { times });
    change(dom);
    await until(() => saveActiveProfile.mock.calls.length > 0);
    // Gives a late failure message time to appear before the log is checked.
    await wait(500);
    expect(JSON.stringify(keyboard.memory())).not.toBe(before);
    expect(told("OVR61 action failed")).toBeUndefined();
  });
});

test("keys that an earlier version stored as mouse buttons are keys again", async () => {
  // One key that is pressed and released
  const { keyboard, told, dom, page } = await connect("OVR61", { firmware: "older" });
  expect(told("Macro data repaired")).toBe("2 keyboard events restored from the earlier mouse encoding.");
  const { macros } = keyboard.memory() as { macros: Uint8Array };
  // The press and the release take four bytes each and differ in the third one only.
  expect([...macros.subarray(0x40, 0x48)]).toEqual([0x0a, 0, 0x42, 0x1e, 0x0a, 0, 0x82, 0x1e]);
  page.mechanical?.setTab("macros");
  expect(dom.mechanicalMacroTimeline.textContent).toContain("1");
});
