/*
 * Checks that the page, the simulated keyboard and the saved profiles agree after a write that
 * goes wrong. `openWithJ` connects a keyboard and returns two views of the key J with the same
 * fields: `shown` reads the page's state and `stored` the keyboard's memory. Each test prepares a
 * change, then sets a fault, presses the controls and compares both views with those from before.
 * The order matters, since the fault should hit the write and not the preparation.
 */
import { describe, expect, test, vi } from "vitest";
import type { Memory } from "../../simulator/he-keyboard/memory";
import type { ProfileController } from "../core/controllers";
import { pause } from "../devices/hid/pause";
import { openTestBench } from "../studio/test/bench";
import { passTimeAtOnce } from "../studio/test/time";

passTimeAtOnce();

const OV75 = "VE75VIRADU";

/** Opens a connected keyboard with J selected. `saved` holds what the page saves for it. */
async function openWithJ() {
  const saved: unknown[] = [];
  const desk = await openTestBench((studio) => ({
    profiles: {
      currentProfile: () => null,
      activateProfileForLayout: async () => ({}),
      reconcileActiveProfileAfterHydration: async () => {},
      rememberVerifiedHardwareProfile: () => {},
      rememberConnectedPeripheral: async () => true,
      syncProfileAuthPlacement: () => {},
      persistProfiles: () => {},
      // Takes a copy of the values at the moment of each save, so a test also notices a wrong
      // value that was saved and later put right.
      saveActiveProfile: () => saved.push(shown(studio.state)),
      showLostSettings: (show: () => void) => show(),
    } as unknown as ProfileController,
  }));
  const { bench, state, dom, page, indexOf } = desk;
  const j = indexOf("KeyJ");
  // `saveActiveProfile` above uses this function too, so this line must have run before the first
  // save. In the page's state, a `power` of 0 means that the light is on.
  const shown = ({ triggers, pollRate, lighting, keyColors, deadband }: typeof state) => ({
    actuation: triggers.get(j)?.travel,
    pollRate,
    effect: lighting.mode,
    on: lighting.power === 0,
    color: keyColors.get(j),
    deadband: deadband.find(({ index }) => index === j)?.deadbandTop,
  });
  const keyboard = await bench.plug(OV75);
  bench.choose(OV75);
  expect(await page.connection.connectDevice(false, null, OV75)).toBe(true);
  await page.live.stopLiveTriggerTest();

  // Has the same fields as `shown`, so that one `toEqual` can compare the two. The color's parts
  // become two hex digits each: 124, 60, 255 gives "#7c3cff", and a 5 is padded to "05".
  function stored() {
    const { keys, pollRate, lighting } = keyboard.memory() as Memory;
    const { trigger, colors, deadband } = keys.KeyJ as NonNullable<Memory["keys"][string]>;
    return {
      actuation: trigger.actuation,
      pollRate,
      effect: lighting.effect,
      on: lighting.on,
      color: `#${colors[0].map((part) => part.toString(16).padStart(2, "0")).join("")}`,
      deadband: deadband.top,
    };
  }

  // The selection is set directly in the state, so the keyboard has to be drawn again before the
  // section's controls are used.
  function open(section: string): void {
    page.navigation.setTab(section);
    state.selected = new Set([j]);
    page.heWorkspace.renderKeyboard();
  }

  // Setting a value from code fires no event, so the page would not notice the change without this
  // one.
  function slide(slider: HTMLInputElement, value: number): void {
    slider.value = String(value);
    slider.dispatchEvent(new Event("input"));
  }

  const named = (group: HTMLElement, label: string) =>
    [...group.querySelectorAll("button")].find(({ textContent }) => textContent === label) ?? null;

  /** Functions that each change one setting like a user. */
  const changes = {
    // Only moves the slider. The returned controls are pressed by the test, in this order, after
    // it has set the fault.
    triggers() {
      open("trigger");
      slide(dom.triggerTravel, 17);
      return [dom.applyTriggerButton];
    },
    "the polling rate": () => [named(dom.pollRateGroup, "4K")],
    "the effect": () => [named(dom.lightModes, "Laser")],
    "the light": () => [dom.lightingPower],
    "a key's color"() {
      // Takes two presses: the first picks the swatch, the second applies it to J.
      open("lighting");
      const { lightingPalette: palette } = dom;
      return [
        palette.querySelector('[data-swatch="#7c3cff"]'),
        palette.querySelector('[data-lighting-action="apply"]'),
      ];
    },
    deadband() {
      open("performance");
      slide(dom.deadbandTop, 3);
      return [dom.applyDeadbandButton];
    },
  };
  return { ...desk, keyboard, changes, saved, stored, shown: () => shown(state) };
}

type Change = keyof Awaited<ReturnType<typeof openWithJ>>["changes"];

const CHANGES: [Change, label: string][] = [
  ["triggers", "Trigger"],
  ["the polling rate", "Polling rate"],
  ["the effect", "Lighting"],
  ["the light", "Lighting off"],
  ["a key's color", "Key lighting"],
  ["deadband", "Deadband"],
];

// Both faults must end the same way for the user, although only one of them makes the keyboard
// answer with an error.
describe.each([
  ["ignores", "ignore-write"],
  // Reads fail too.
  ["refuses", "refuse-write"],
])("a setting that the keyboard %s is reported, and neither shown nor saved", (_does, fault) => {
  test.each(CHANGES)("%s", async (name, label) => {
    const { keyboard, changes, press, state, saved, stored, shown } = await openWithJ();
    const before = stored();
    // Without this, a page that differed from the keyboard from the start could confuse the
    // comparison at the end.
    expect(shown()).toEqual(before);
    const controls = changes[name]();
    // Lasts for 99 times, so that second tries fail as well.
    keyboard.fail(fault, { times: 99 });
    await press(...controls);
    expect(state.log[0]?.message).toBe(`${label} failed`);
    expect([stored(), shown()]).toEqual([before, before]);
    // The page may save nothing at all, but whatever it saved must hold the old values.
    for (const profile of saved) expect(profile).toEqual(before);
  });
});

test.each(CHANGES)(
  "%s: a change that the keyboard confirms and then loses is no longer shown",
  async (name, label) => {
    const { keyboard, changes, press, state, stored, shown } = await openWithJ();
    const before = stored();
    const controls = changes[name]();
    // Set for a single write, which the keyboard confirms. That is why the log first says
    // "synced".
    keyboard.fail("forgotten-write");
    await press(...controls);
    expect(state.log[0]?.message).toBe(`${label} synced`);
    // The loss is only found by a check that runs later, so the log is polled. Turning off the
    // light is logged as "Lighting off synced" but its loss as "Lighting not kept", so " off" is
    // cut from the label.
    await expect
      .poll(() => state.log.map(({ message }) => message))
      .toContain(`${label.replace(" off", "")} not kept`);
    expect([stored(), shown()]).toEqual([before, before]);
  },
);

test("a lost change stays on the page if the keyboard is unplugged while it is written again", async () => {
  const { keyboard, changes, press, page, shown } = await openWithJ();
  const before = shown();
  // Stands in for the step that writes the profile again, and pulls the cable in the middle of it.
  const unplug = vi.fn(async () => {
    keyboard.unplug();
    await pause(100);
  });
  Object.assign(page.profiles ?? {}, {
    currentProfile: () => ({}),
    reconcileActiveProfileAfterHydration: unplug,
  });
  const controls = changes.deadband();
  keyboard.fail("forgotten-write");
  await press(...controls);
  const changed = shown();
  // Makes sure that there is a change to lose. Otherwise the last comparison would also pass if
  // nothing had happened.
  expect(changed).not.toEqual(before);
  await expect.poll(() => unplug.mock.calls.length).toBe(1);
  // Leaves time for the page to take the change back by mistake, which would otherwise happen
  // after the test.
  await pause(1000);
  // The profile still has it, and the next connection writes it.
  expect(shown()).toEqual(changed);
});

test("triggers are written to a keyboard that only accepts all keys at once", async () => {
  const { keyboard, changes, press, state, stored, shown } = await openWithJ();
  // The fault stays on for the whole test, so repeating a write for J alone can't succeed. The 17
  // is the slider's value from `changes.triggers`.
  keyboard.fail("partial-triggers", { times: 99 });
  await press(...changes.triggers());
  expect([state.log[0]?.message, stored().actuation, shown().actuation]).toEqual(["Trigger synced", 17, 17]);
});
