/*
 * Drives the search box through real DOM events on a connected simulated keyboard, to check that
 * an action applied during a profile change is held back and still reaches the key it was meant
 * for.
 */
import { expect, test } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { pause } from "../../devices/hid/pause";
import { bindOutsideClicks } from "../../studio/events/outside-clicks";
import { openTestBench } from "../../studio/test/bench";

const MODEL = "VE75VIRADU";

async function openSearch() {
  const studio = await openTestBench();
  const { bench, state, dom, page, indexOf } = studio;
  bindOutsideClicks(studio);
  const keyboard = await bench.plug(MODEL);
  bench.choose(MODEL);
  expect(await page.connection.connectDevice(false, null, MODEL)).toBe(true);
  // Changes the section before the key, so the key is selected in the section that is now open.
  const select = (section: string, code: string) => {
    page.navigation.setTab(section);
    page.selection.setGestureSelection([indexOf(code)]);
  };
  select("keymap", "KeyJ");
  const { remapCommandSearch: search, remapCommandSuggestions: list, remapPalette: palette } = dom;
  return {
    state,
    select,
    list,
    apply: palette.querySelector<HTMLElement>('[data-remap-action="apply"]'),
    find(text: string) {
      search.focus();
      search.value = text;
      search.dispatchEvent(new Event("input", { bubbles: true }));
    },
    enter: () => search.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })),
    // Reads KeyJ from the keyboard's memory whatever is selected, so a write to another key
    // wouldn't pass.
    stored: () => (keyboard.memory() as Memory).keys.KeyJ?.base.join(),
  };
}

type Search = Awaited<ReturnType<typeof openSearch>>;

const WAYS: [string, (search: Search) => void][] = [
  [
    "Enter",
    ({ enter }) => {
      // The first Enter chooses the marked action and closes the list; the second, with the list
      // closed, applies it.
      enter();
      enter();
    },
  ],
  [
    "clicks",
    ({ list, apply }) => {
      list.querySelector("button")?.click();
      apply?.click();
    },
  ],
];

test.each(WAYS)(
  "an action that is found and applied with %s while a profile loads comes after it",
  async (_way, use) => {
    const search = await openSearch();
    const { state, select, find, stored } = search;
    const before = stored();
    find("escape");
    state.profileBusy = true;
    use(search);
    // The user moves on to another section and key while the clicks still wait.
    select("lighting", "KeyK");
    await pause(200);
    expect(stored()).toBe(before);
    // Read before the profile is done, so the last check proves that the late write leaves the
    // user's new selection alone.
    const [selected] = state.selected;
    state.profileBusy = false;
    await expect.poll(stored).toBe("0,41,0,0");
    expect([...state.selected]).toEqual([selected]);
  },
);
