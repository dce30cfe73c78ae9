/*
 * Checks that changes made too early, while a keyboard is still being read or is getting its
 * profile, aren't lost. `reconnect` brings a simulated keyboard to such a moment and returns
 * helpers that act like the user. The tests make their changes at once, wait with `rests` until
 * the page is idle, and compare the keyboard's memory with what was chosen.
 */
import { beforeEach, expect, test } from "vitest";
import { nextTask } from "../../devices/hid/next-task";
import { openWithAllDevices } from "../../studio/test/all-devices";
import { passTimeAtOnce } from "../../studio/test/time";
import { buttonIn } from "./test/connected-keyboard";

passTimeAtOnce();
beforeEach(() => localStorage.clear());

interface Memory {
  /**
   * The second index is the layer, with Base at 0 and Fn at 1. Keys are then found by their code.
   */
  layers: Record<string, number[]>[][];
  sleep: number;
  light: Uint8Array;
  macros: Uint8Array;
}

type Desk = Awaited<ReturnType<typeof openWithAllDevices>>;

/**
 * Connected, but the page doesn't have the keyboard's settings yet.
 */
const isRead = ({ state, page }: Desk) => state.connected && page.readIn.settingsAreMixed();
const getsItsProfile = ({ state }: Desk) => state.connected && state.profileBusy;

/** Connects a keyboard that doesn't have its profile yet. Returns as soon as `moment` has come. */
async function reconnect(moment: (desk: Desk) => boolean) {
  const desk = await openWithAllDevices();
  const { bench, page, dom, profiles, addProfile, rests, indexOf } = desk;
  const plug = () => bench.plug("OVR61", { granted: true });
  // The first connection lets the page get to know the keyboard. The profile "games" is then made
  // and selected while it is unplugged, so the second connection has something to write.
  const first = await plug();
  await rests();
  page.mechanical?.setTab("keymap");
  first.unplug();
  await rests();
  addProfile("games", ({ mechanical }: { mechanical?: object }) =>
    Object.assign(mechanical ?? {}, { settings: { autoSleepTime: 600 } }),
  );
  await profiles.selectLocalProfile("games");
  const keyboard = await plug();
  // Looks again after each task, because waiting for `rests` would skip the moment.
  while (!moment(desk)) await nextTask();
  return {
    ...desk,
    keyboard,
    plug,
    choose(code: string, action: string) {
      page.mechanical?.selectKey(indexOf(code), false);
      buttonIn(dom.mechanicalKeymapActions, action).click();
    },
    set(control: HTMLInputElement | HTMLSelectElement, value: string, event: string) {
      // Setting a value from code doesn't fire an event, so the page learns of it from the one
      // sent here.
      control.value = value;
      control.dispatchEvent(new Event(event, { bubbles: true }));
    },
  };
}

test("changes made while the keyboard is being read are kept, each for the keys that were selected", async () => {
  const { keyboard, page, dom, profile, rests, indexOf, choose, set } = await reconnect(isRead);
  choose("KeyF", "Mute");
  page.mechanical?.selectKey(indexOf("KeyR"), false);
  const search = dom.mechanicalRemapPalette.querySelector("input") as HTMLInputElement;
  set(search, "Tab", "input");
  search.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  // Selected last but not remapped. If the waiting edits were applied to the current selection,
  // this key would get them instead of keeping 32,0,20,0.
  page.mechanical?.selectKey(indexOf("KeyQ"), false);
  set(dom.mechanicalBrightness, "2", "input");
  set(dom.mechanicalSleepTime, "1800", "change");
  // Proves that the read was still running after the last change. Otherwise the test would pass
  // without testing early changes.
  expect(page.readIn.settingsAreMixed()).toBe(true);
  await rests();

  const { layers, sleep } = keyboard.memory() as Memory;
  const codes = ["KeyF", "KeyR", "KeyQ"];
  expect(codes.map((code) => layers[0]?.[0]?.[code]?.join())).toEqual([
    "48,226,0,0",
    "32,0,43,0",
    "32,0,20,0",
  ]);
  expect(sleep).toBe(1800);
  expect([...(page.mechanical?.selectedIndexes() ?? [])]).toEqual([indexOf("KeyQ")]);
  // The profile has both changes too, with 1800 in place of the 600 that it was created with.
  expect(profile("games")?.data.mechanical).toMatchObject({
    lighting: { brightness: 2 },
    settings: { autoSleepTime: 1800 },
  });
});

// The number is the delay before the cable is pulled, with 0 for at once. The last value says
// whether the added macro is expected to be kept.
test.each([
  // A macro can only be changed once all of them were read.
  ["is being read", isRead, 0, false],
  ["is being read", isRead, 60, false],
  ["gets its profile", getsItsProfile, 0, true],
])(
  "changes made while the keyboard %s are written later if its cable is pulled",
  async (_when, moment, after, hasMacro) => {
    const { keyboard, plug, dom, rests, choose, set } = await reconnect(moment);
    choose("KeyF", "Mute");
    buttonIn(dom.mechanicalLightModes, "Breathing").click();
    set(dom.mechanicalSleepTime, "1800", "change");
    // During the read this click adds nothing, so the macro memory is expected to stay empty in
    // those cases.
    dom.mechanicalAddMacroAction.click();
    if (after > 0) keyboard.fail("unplug", { after });
    else keyboard.unplug();
    await rests();

    // The changes can't have reached the keyboard in full before, so this connection has to write
    // them.
    const again = await plug();
    await rests();
    const { layers, light, sleep, macros } = again.memory() as Memory;
    const isEmpty = macros[0] === 0xff;
    expect([layers[0]?.[0]?.KeyF?.join(), light[2], sleep, isEmpty]).toEqual([
      "48,226,0,0",
      2,
      1800,
      !hasMacro,
    ]);
  },
);

test.each([
  ["is being read", isRead],
  ["gets its profile", getsItsProfile],
])("changes made while the keyboard %s are on the layers that the user chose", async (_when, moment) => {
  const { keyboard, dom, rests, choose } = await reconnect(moment);
  // Changes the layer between two edits. Escape must end up on Base and Mute on Fn, while the same
  // keys on the other layer keep their codes.
  const show = (layer: string) => buttonIn(dom.mechanicalRemapPalette, layer).click();
  choose("KeyF", "Escape");
  show("Fn");
  // Finds the button again at each call, since the palette may have been redrawn.
  const isShown = () => buttonIn(dom.mechanicalRemapPalette, "Fn").ariaPressed;
  expect(isShown()).toBe("true");
  choose("KeyQ", "Mute");
  await rests();
  const { layers } = keyboard.memory() as Memory;
  const [base, fn] = layers[0] ?? [];
  expect([base, fn].map((layer) => [layer?.KeyF?.join(), layer?.KeyQ?.join()])).toEqual([
    ["32,0,41,0", "32,0,20,0"],
    ["0,0,0,0", "48,226,0,0"],
  ]);
  // The end of the read must not take the user back to Base.
  expect(isShown()).toBe("true");
});
