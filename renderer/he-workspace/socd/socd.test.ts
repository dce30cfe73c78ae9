/*
 * Tests the SOCD rules against a simulated keyboard, with stubs in place of the editor, the side
 * panel and the profiles. `openSocdDesk` saves the first rules in the same way as the tests do,
 * then empties the log and the call counts, so that a test sees just its own effects. Most checks
 * compare what the keyboard stores with the page's state and the log. The tests at the end call
 * the editor's pure functions and need no keyboard.
 */
import { describe, expect, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { passTimeAtOnce } from "../../../simulator/he-keyboard/test/desk";
import type { ProfileController } from "../../core/controllers";
import type { StudioDom } from "../../core/dom";
import type { SocdRule } from "../../core/state/he-settings";
import { addParts } from "../../core/test/studio";
import { OV75_RILO_LAYOUT } from "../../registry";
import { openKeymapDesk } from "../keymap/test/keyboard";
import { slotForPair, socdEditorView } from "./editor-view";
import { createSocdRules } from "./rules";

passTimeAtOnce();

const rule = (index: number, keyCode1: number, keyCode2: number, model = 0): SocdRule => ({
  index,
  keyCode1,
  keyCode2,
  model,
});
const AD = rule(0, 0x04, 0x07);
const WS = rule(3, 0x1a, 0x16, 3);
/**
 * Backslash twice in the page's form. The keyboard stores the second key as 0x32, which the first
 * test checks.
 */
const SLASHES = rule(19, 0x31, 0x31, 2);

/** Opens a keyboard and an editor. `save` sets the editor's rule. */
async function openSocdDesk(...saved: SocdRule[]) {
  const desk = await openKeymapDesk(OV75_RILO_LAYOUT);
  const { dom, page, keyboard } = desk;
  const saveActiveProfile = vi.fn();
  Object.assign(dom, { socdPowerToggle: { checked: true } } as Partial<StudioDom>);
  addParts(page, {
    sidePanel: { renderAxisBars: vi.fn() },
    profiles: { saveActiveProfile } as Partial<ProfileController>,
  });
  // The stubbed editor returns this variable, so a test chooses the rule to save by setting it.
  let draft = AD;
  const rules = createSocdRules(desk, {
    socdDraft: () => ({ rule: draft, refusal: "" }),
    selectSocdRule: vi.fn(),
    reloadSocdEditor: vi.fn(),
    leaveSocdSlot: vi.fn(),
    renderSocdSummary: vi.fn(),
  });
  // `applySocd` takes no rule and asks the editor for it. It has to do so before it first waits:
  // tests start several saves at once, and a later read would give them all the last draft.
  const save = (rule: SocdRule) => {
    draft = rule;
    return rules.applySocd();
  };
  for (const rule of saved) await save(rule);
  // Emptied in place, because the desk goes on writing to this same array.
  desk.logged.length = 0;
  saveActiveProfile.mockClear();
  /** Returns what the keyboard stores: slot, mode and usages. */
  const stored = () => {
    const { on, rules } = (keyboard.memory() as Memory).socd;
    // Free slots are left out. The place in the memory is the slot number, since a stored rule
    // doesn't have to carry one.
    return { on, rules: rules.flatMap((rule, slot) => (rule ? [[slot, rule.mode, ...rule.keys]] : [])) };
  };
  return { ...desk, ...rules, save, stored, saveActiveProfile };
}

test("quick changes of several slots are all written and don't undo each other", async () => {
  const { deleteSocd, clearSocd, state, save, stored, keyboard, saveActiveProfile } = await openSocdDesk(AD);
  // All four start before any has finished. Slot 3 is written twice, first with mode 3 and then
  // with mode 1, so the result also shows that the changes keep their order.
  const changes = [save(WS), deleteSocd(0), save(SLASHES), save({ ...WS, model: 1 })];
  expect(await Promise.all(changes)).toEqual([true, true, true, true]);
  expect(stored()).toEqual({
    on: true,
    rules: [
      [3, 1, 0x1a, 0x16],
      [19, 2, 0x31, 0x32],
    ],
  });
  expect(state.socdList).toEqual([{ ...WS, model: 1 }, SLASHES]);
  expect(saveActiveProfile).toHaveBeenCalledTimes(4);
  expect(keyboard.violations()).toEqual([]);
  // Clearing the rules switches SOCD off as well.
  expect(await clearSocd()).toBe(true);
  expect(stored()).toEqual({ on: false, rules: [] });
});

test("a change that is made while the rules are read isn't taken back", async () => {
  const { state, manager, stored, readSocd, clearSocd } = await openSocdDesk(AD);
  let cleared = Promise.resolve(false);
  // Starts the clear while the read is waiting for the power state. The answer "on" is out of date
  // by the time it arrives, and the page must not take it over.
  vi.spyOn(manager, "initSocdPower").mockImplementationOnce(async () => {
    cleared = clearSocd();
    return { power: true };
  });
  // `cleared` is replaced during the read, so it has to be awaited second. The other way round,
  // this would get the initial false.
  expect([await readSocd(), await cleared]).toEqual([true, true]);
  expect([stored(), state.socdPower, state.socdList]).toEqual([{ on: false, rules: [] }, false, []]);
});

describe("rules that can't be read are never overwritten", () => {
  test.each([
    ["nothing", undefined],
    ["another shape", { success: true }],
  ])("the keyboard returns %s", async (_case, answer) => {
    const desk = await openSocdDesk(AD, WS);
    const { state, manager, save, stored, logged } = desk;
    const before = stored();
    const changes = {
      save: () => save(SLASHES),
      delete: () => desk.deleteSocd(0),
      read: desk.readSocd,
    };
    for (const change of Object.values(changes)) {
      // Each change has to read the rules before it writes. With an unusable answer it must stop
      // there, so the memory stays as it was and the page keeps the rules it knew.
      vi.spyOn(manager, "initSocdData").mockResolvedValue(answer as never);
      expect(await change()).toBe(false);
    }
    expect([stored(), state.socdList]).toEqual([before, [AD, WS]]);
    expect(logged).toEqual(
      ["SOCD", "SOCD delete", "SOCD read"].map((label) => `${label} failed: Couldn't read the SOCD rules.`),
    );
  });
});

test.each([
  ["SOCD", 3, "SOCD slot #19 did not pass firmware read-back."],
  ["SOCD delete", 2, "SOCD slot #0 was still present after deletion."],
  ["SOCD disabled", 0, "SOCD power did not pass firmware read-back."],
  ["SOCD clear", 1, "SOCD disable and clear did not pass firmware read-back."],
])(
  "%s: if the keyboard ignores a change twice, this is reported, and page and profile get what the keyboard has",
  async (label, after, reason) => {
    const desk = await openSocdDesk(AD);
    const { state, save, keyboard, logged, saveActiveProfile } = desk;
    const changes: Record<string, () => Promise<boolean>> = {
      SOCD: () => save(SLASHES),
      "SOCD delete": () => desk.deleteSocd(0),
      "SOCD disabled": () => desk.applySocdPower(false),
      "SOCD clear": () => desk.clearSocd(),
    };
    // Far more often than the change is tried, so that the second try is ignored too.
    keyboard.fail("ignore-write", { after, times: 99 });
    expect(await changes[label]?.()).toBe(false);
    expect(logged).toEqual([`${label} failed: ${reason}`]);
    // Power is compared with the memory, not with a fixed value, because the page has to follow
    // whatever the keyboard ended up with.
    expect([state.socdPower, state.socdList]).toEqual([desk.stored().on, [AD]]);
    // The profile is saved even though the change failed, so that it matches the keyboard.
    expect(saveActiveProfile).toHaveBeenCalledOnce();
  },
);

test.each([
  ["refused request", "busy", 3],
  ["lost request", "lose-request", 2],
  ["lost answer to the write", "lose-reply", 4],
  ["lost answer to the read-back", "lose-reply", 5],
])("a %s: the rule is saved all the same", async (_what, fault, after) => {
  const { state, save, stored, keyboard, logged } = await openSocdDesk(AD);
  // The fault occurs once, so a repeated request gets through.
  keyboard.fail(fault, { after });
  expect(await save(WS)).toBe(true);
  expect([state.socdPower, state.socdList, logged]).toEqual([true, [AD, WS], ["SOCD synced"]]);
  // If just the answer was lost, the rule may be stored already when it is sent again. It goes to
  // the same slot, so there are still two rules.
  expect(stored().rules.length).toBe(2);
});

test.each([
  ["not begun", {}, "Choose New rule or select a saved slot to begin.", false],
  ["a saved rule", { started: true }, "", false],
  ["changed", { started: true, draft: { ...AD, model: 1 } }, "Unsaved changes to slot #0.", true],
  [
    "a free slot",
    { started: true, slot: 1, draft: rule(1, 4, 7) },
    "This rule will use the next free slot, #1.",
    true,
  ],
  [
    "the same key twice",
    { started: true, draft: null, sameKey: true },
    "Key 1 and Key 2 must be different.",
    false,
  ],
  [
    "switched off",
    { enabled: false, started: true, draft: { ...AD, model: 1 } },
    "Turn on SOCD to add a rule.",
    false,
  ],
])("the editor with %s", (_case, facts, hint, canSave) => {
  // Each case overrides some of these facts. None touches `rules` or `capacity`, so the count
  // stays at 1/10.
  const base = {
    enabled: true,
    rules: [AD],
    capacity: 10,
    slot: 0,
    started: false,
    draft: AD,
    sameKey: false,
  };
  expect(socdEditorView({ ...base, ...facts })).toMatchObject({ hint, canSave, count: "1/10 slots" });
});

test.each([
  ["the slot of the same pair, even with its keys swapped", [rule(0, 8, 9), rule(4, 7, 4)], 4],
  ["its usual slot", [rule(1, 8, 9)], 0],
  ["a free one beside the user's own rules", [rule(0, 8, 9), rule(1, 10, 11)], 2],
  ["none on a full keyboard", [rule(0, 8, 9), rule(1, 10, 11), rule(2, 12, 13)], null],
])("a ready-made rule gets %s", (_case, rules, slot) => {
  // Three slots, the keys A and D, and slot 0 as the usual one. The same pair comes first, then
  // the usual slot, then the lowest free one: with 0 and 1 taken, that is 2.
  expect(slotForPair(rules, 3, [4, 7], 0)).toBe(slot);
});

test("a new rule can't be added if all slots are in use", () => {
  // All ten rules have the same keys, as only the number of used slots matters here: ten of 10
  // leave no room, ten of 20 do.
  const rules = Array.from({ length: 10 }, (_, slot) => rule(slot, 4, 7));
  const facts = { enabled: true, rules, slot: 0, started: false, draft: null, sameKey: false };
  const views = [10, 20].map((capacity) => socdEditorView({ ...facts, capacity }).canAdd);
  expect(views).toEqual([false, true]);
});
