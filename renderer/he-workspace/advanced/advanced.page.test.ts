/*
 * Checks combos, macros and advanced keys from the form to the memory of a simulated keyboard and
 * back. Each test opens its own bench, connects a keyboard, selects keys, fills in fields and
 * presses the buttons through helpers. The results are compared in three places: the name that a
 * key shows, the numbers that the keyboard stored and the log. Failures are planned with
 * keyboard.fail, whose "after" lets that many exchanges pass first, so these numbers depend on the
 * order in which the page reads and writes.
 */
import { beforeEach, describe, expect, inject, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { openTestBench } from "../../studio/test/bench";
import { passing } from "../../studio/test/time";
import { pressAdvanced } from "./test/press-advanced";

/**
 * Comes from the setup of the test run. Where it is true, the tests that need a fuller report or a
 * fixed order of steps are skipped.
 */
const answersLeast = inject("answersLeast");

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const ALUMINIUM_FIRMWARE = "VO61USQMJDLHEARGB";
/**
 * The same text as ALUMINIUM, but used as a firmware and not as a model. The first table combines
 * both models with both firmwares.
 */
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

// The returned function runs after each test, even a failed one, so fake timers and spies never
// reach the next test.
beforeEach(() => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/**
 * Connects a simulated keyboard and returns the desk with helpers. A refused connection fails
 * here, before a test could mistake it for its own result. An empty firmware leaves the choice to
 * the bench.
 */
async function openWith(modelKey = OV75, firmware = "") {
  const desk = await openTestBench();
  const { state, page, bench, dom, indexOf } = desk;
  state.activeTab = "keymap";
  const keyboard = await bench.plug(modelKey, firmware ? { firmware } : {});
  bench.choose(modelKey);
  expect(await page.connection.connectDevice(false, null, modelKey)).toBe(true);
  page.keymap.refreshKeySelects();
  const field = (drawer: string, name: string) =>
    dom.advancedRemaps.querySelector(
      `[data-advanced-remap="${drawer}"] [data-advanced-field="${name}"]`,
    ) as HTMLInputElement;
  return {
    ...desk,
    advanced: pressAdvanced(desk),
    keyboard,
    field,
    // Selects exactly one key, as a click would. Selecting also resets parts of the form, so
    // fields have to be filled in afterwards.
    select: (code: string) => page.selection.setGestureSelection([indexOf(code)]),
    // Looks at the default layer only, even while the Fn layer is being edited.
    shown: (code: string) => state.keyMaps.default.get(indexOf(code))?.name,
    // What the keyboard itself holds, in contrast to the page's state. It is read anew with each
    // call, so a test can compare before and after.
    memory: () => keyboard.memory() as Memory,
    // The newest entry comes first, so logged()[0] is the result of the last action.
    logged: () => state.log.map(({ message, detail }) => (detail ? `${message}: ${detail}` : message)),
  };
}

test.each([
  [OV75, "", ["ShiftRight", "AltRight", "PageDown"]],
  [ALUMINIUM, ALUMINIUM_FIRMWARE, ["ShiftRight", "ContextMenu", "ControlRight"]],
  [ALUMINIUM, PLASTIC_FIRMWARE, ["ShiftRight", "ContextMenu", "ControlRight"]],
  [PLASTIC, PLASTIC_FIRMWARE, ["ShiftRight", "ContextMenu", "ControlRight"]],
  [PLASTIC, ALUMINIUM_FIRMWARE, ["ShiftRight", "ContextMenu", "ControlRight"]],
] as const)(
  "%s with firmware %s: the selected key gets it, and Fn still works",
  async (model, firmware, keys) => {
    const { dom, page, keyboard, field, select, memory, shown, advanced } = await openWith(model, firmware);
    const [combo, macro, slot] = keys;
    // Kept for the comparison at the end: none of the three bindings may change the Fn key.
    const fn = memory().keys.KeyFn;
    select(combo);
    dom.comboKey2.value = "ShiftLeft";
    expect(await advanced.applyComboKey()).toBe(true);
    select(macro);
    // Longer than a pause may be: the macro is expected to be stored with 5000.
    dom.macroHoldDelay.value = "9999";
    expect(await advanced.applyMacro()).toBe(true);
    select(slot);
    // An empty duration isn't refused but becomes the shortest hold time, 1.
    field("mt", "duration").value = "";
    expect(await advanced.applyAdvancedKey("MT")).toBe(true);

    const stored = () => keys.map((code) => memory().keys[code]?.base);
    const bound = stored();
    // The first number is the kind of action: 19 for a combo, 16 for a macro, 23 for an advanced
    // key.
    expect(bound.map((action) => action?.[0])).toEqual([19, 16, 23]);
    const { macros, advancedKeys } = memory();
    expect(macros[0]?.steps.map(({ pause }) => pause)).toEqual([0, 5000]);
    expect(advancedKeys[0]).toMatchObject({ type: "Mod-Tap", holdTime: 1 });
    const names = ["L-Ctrl+L-Shift+C", "Macro S", "MT #0"];
    expect(keys.map(shown)).toEqual(names);

    // Reads everything back from the keyboard. The names must come out the same from the stored
    // numbers and slots, and reading must not write anything.
    expect(await page.readIn.hydrateFromDevice()).toBe(true);
    expect(keys.map(shown)).toEqual(names);
    expect([stored(), memory().keys.KeyFn, keyboard.violations()]).toEqual([bound, fn, []]);
  },
);

describe("slots", () => {
  // Slot 3 holds KeyQ's MT. Asking for a DKS in the same slot binds KeyW to that MT and leaves its
  // content alone, so the answer is false although the key did change.
  test("a slot in use is bound without a change, and its number isn't kept for the next key", async () => {
    const { keyboard, field, select, shown, memory, logged, advanced } = await openWith();
    select("KeyQ");
    field("mt", "slot").value = "3";
    await advanced.applyAdvancedKey("MT");
    select("KeyW");
    expect(field("mt", "slot").value).toBe("");
    field("dks", "slot").value = "3";
    field("dks", "slot").dispatchEvent(new Event("change"));
    // The key is bound to the slot, but doesn't do what the form says.
    expect(await advanced.applyAdvancedKey("DKS")).toBe(false);
    expect([shown("KeyW"), field("mt", "slot").value]).toEqual(["MT #3", "3"]);
    expect(logged()).toContain(
      "Advanced slot reused: MT #3 already exists. Delete the slot first to overwrite it.",
    );
    // Still one slot in use: the DKS wasn't stored anywhere else either.
    expect(memory().advancedKeys.filter(Boolean)).toHaveLength(1);

    // Slots run from 0 to 39, so 40 is the first number that has to be refused.
    select("KeyE");
    field("dks", "slot").value = "40";
    expect(await advanced.applyAdvancedKey("DKS")).toBe(false);
    expect(logged()[0]).toBe("DKS skipped: Use slot 0-39 or leave it empty for Auto.");
    expect(keyboard.violations()).toEqual([]);
  });

  test("the next key doesn't show the slot or the tick of the previous one", async () => {
    const { dom, page, field, select, shown, advanced } = await openWith();
    select("KeyQ");
    field("mt", "slot").value = "3";
    // Not awaited, so that the next key is selected while this one is still being saved. The
    // result must go to KeyQ, and its slot number must not appear in KeyW's form.
    const bound = advanced.applyAdvancedKey("MT");
    await page.core.runButtonFeedback(dom.readMacroButton, () => true);
    expect(dom.readMacroButton.disabled).toBe(true);
    select("KeyW");
    expect(dom.readMacroButton.disabled).toBe(false);
    expect([await bound, shown("KeyQ"), field("mt", "slot").value]).toEqual([true, "MT #3", ""]);
  });

  // Both actions start at once for the same key. The combo was asked for last, so it must win on
  // the page and in the keyboard, even though saving a slot takes more steps.
  test("a key keeps the last action that it was given, even if a slot was still being saved", async () => {
    const { select, shown, memory, advanced } = await openWith();
    select("KeyQ");
    expect(await Promise.all([advanced.applyAdvancedKey("MT"), advanced.applyComboKey()])).toEqual([
      true,
      true,
    ]);
    expect([shown("KeyQ"), memory().keys.KeyQ?.base[0]]).toEqual(["L-Ctrl+C", 19]);
  });

  // KeyQ on the default layer plays slot 0. The slot is deleted and filled again from the Fn
  // layer, so a name must follow its slot even if its layer isn't on screen.
  test("keys on both layers are named after the current content of their slots", async () => {
    const { state, page, select, shown, field, advanced } = await openWith();
    const bind = async (code: string, mode: "MT" | "TGL") => {
      select(code);
      expect([await advanced.applyMacro(), await advanced.applyAdvancedKey(mode)]).toEqual([true, true]);
    };
    await bind("KeyQ", "MT");
    page.selection.setLayer("fn");
    select("KeyQ");
    field("mt", "slot").value = "0";
    await advanced.deleteAdvancedKey("MT");
    // With the slot gone, the type can only come from the key's old name, which therefore stays.
    expect(shown("KeyQ")).toBe("MT #0");
    field("tgl", "slot").value = "0";
    await bind("KeyW", "TGL");
    // Slot 0 now holds KeyW's TGL, and KeyQ still refers to slot 0, so it is renamed without being
    // bound again.
    expect([shown("KeyQ"), state.advancedKeys.length]).toEqual(["TGL #0", 1]);
  });

  test("a slot is deleted even if the answer was lost", async () => {
    const { dom, state, keyboard, select, logged, advanced } = await openWith();
    select("KeyQ");
    await advanced.applyMacro();
    await advanced.applyAdvancedKey("TGL");
    // Only the timeouts are faked, so that waiting for the lost answer takes no real time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    for (const remove of [advanced.deleteMacro, () => advanced.deleteAdvancedKey("TGL")]) {
      // First, the pool is read.
      keyboard.fail("lose-reply", { after: 1 });
      expect([await passing(remove()), logged().slice(0, 2)]).toEqual([
        true,
        expect.arrayContaining([expect.stringMatching(/delete synced$/)]),
      ]);
    }
    // The lost answer must not leave the deleted entries on the page.
    expect([state.macros, state.advancedKeys, dom.macroSummary.textContent]).toEqual([
      [],
      [],
      "No macros read",
    ]);
  });

  test("without a slot number, nothing is deleted", async () => {
    const { dom, select, memory, logged, advanced } = await openWith();
    select("KeyQ");
    await advanced.applyMacro();
    // An empty text converts to the number 0 in JavaScript, and slot 0 holds the macro, so a
    // careless conversion would delete it.
    dom.macroDeleteIndex.value = "";
    expect([await advanced.deleteMacro(), await advanced.deleteAdvancedKey("RS")]).toEqual([false, false]);
    expect(logged().slice(0, 2)).toEqual([
      "RS delete skipped: Enter a slot between 0 and 39.",
      "Macro delete skipped: Enter a slot between 0 and 9.",
    ]);
    dom.macroDeleteIndex.value = "0";
    // The slot stays in the list as null, so the other slots keep their numbers.
    expect([await advanced.deleteMacro(), memory().macros[0]]).toEqual([true, null]);
  });
});

// Runs the same tests for both kinds of slots. In here, "memory" is the name of the kind, so the
// keyboard's memory is reached through the desk.
describe.each([
  ["macro", 16],
  ["advanced key", 23],
])("a key's %s", (memory, kind) => {
  async function openMemory() {
    const desk = await openWith();
    const { advanced, select } = desk;
    const isMacro = memory === "macro";
    const bind = isMacro ? advanced.applyMacro : () => advanced.applyAdvancedKey("MT");
    return {
      ...desk,
      // Selects the key first, as the bind button works on the current selection.
      bind: (code: string) => {
        select(code);
        return bind();
      },
      remove: isMacro ? advanced.deleteMacro : () => advanced.deleteAdvancedKey("MT"),
      stored: (code: string) => desk.memory().keys[code]?.base ?? [],
    };
  }

  test("can be deleted without affecting the next key", async ({ skip }) => {
    skip(answersLeast && kind === 16, "The module doesn't report which macro a key plays.");
    const { bind, remove, stored, logged } = await openMemory();
    expect([await bind("CapsLock"), await remove()]).toEqual([true, true]);
    expect(logged()[0]).toBe("Keys without an action: Caps");
    // Only the kind and the slot are compared. KeyV gets slot 1 although slot 0 is empty: CapsLock
    // still refers to 0 and would otherwise play KeyV's action.
    const actions = () => ["CapsLock", "KeyV"].map((code) => stored(code).slice(0, 2));
    expect([await bind("KeyV"), actions()]).toEqual([
      true,
      [
        [kind, 0],
        [kind, 1],
      ],
    ]);
  });

  test("counts as failed if the keyboard didn't store it, and the key keeps its action", async () => {
    const { bind, stored, keyboard, advanced, select, shown, logged } = await openMemory();
    // Gives the key an action to lose. After the failure, it must still be the combo, 19.
    select("KeyQ");
    await advanced.applyComboKey();
    // Both layers and the memory are read before it is written.
    keyboard.fail("ignore-write", { after: 3 });
    expect([await bind("KeyQ"), stored("KeyQ")[0], shown("KeyQ")]).toEqual([false, 19, "L-Ctrl+C"]);
    expect(logged().join()).toContain(`The keyboard didn't store the ${memory}.`);
  });
});

// Applying twice with 8 and then 9 must leave one slot whose first point is 9, and not a second
// slot. Selecting KeyW in between makes it a return to a key that is already bound.
test("a DKS that only one key uses is changed in its slot", async () => {
  const { field, select, shown, memory, advanced } = await openWith();
  for (const start of ["8", "9"]) {
    select("KeyW");
    select("KeyQ");
    field("dks", "pressStart").value = start;
    expect(await advanced.applyAdvancedKey("DKS")).toBe(true);
  }
  expect([shown("KeyQ"), memory().advancedKeys.filter(Boolean)]).toEqual([
    "DKS #0",
    [expect.objectContaining({ type: "DKS", points: [9, 20, 15, 5] })],
  ]);
});

test("an advanced key that only one key uses is changed in its slot, and keeps its settings if that fails", async () => {
  const { field, select, shown, keyboard, memory, advanced } = await openWith();
  // Lists the hold times of the filled slots in order of their slots, so its length also shows how
  // many are in use.
  const held = () => memory().advancedKeys.flatMap((slot) => (slot ? [slot.holdTime] : []));
  const bind = (holdTime: string) => {
    field("mt", "duration").value = holdTime;
    return advanced.applyAdvancedKey("MT");
  };
  select("ControlLeft");
  await bind("10");
  select("KeyQ");
  select("ControlLeft");
  expect([await bind("30"), shown("ControlLeft"), held()]).toEqual([true, "MT #0", [30]]);
  // The pool is read twice, the slot emptied and the pool read again before the slot is written.
  select("ControlLeft");
  keyboard.fail("ignore-write", { after: 4 });
  // The slot was already emptied when its write was ignored, so the 30 is only there if the old
  // settings were written back.
  expect([await bind("50"), held()]).toEqual([false, [30]]);

  // Another key uses it too.
  select("KeyQ");
  field("mt", "slot").value = "0";
  await advanced.applyAdvancedKey("MT");
  // Slot 0 now belongs to two keys. Changing it would change ControlLeft as well, so KeyQ moves to
  // slot 1 with 70 while slot 0 keeps 30.
  expect([await bind("70"), shown("KeyQ"), held()]).toEqual([true, "MT #1", [30, 70]]);
});

test("an ignored binding is reported with its key, which keeps its action", async ({ skip }) => {
  skip(answersLeast, "The module writes keys in other steps.");
  const { dom, keyboard, select, shown, logged, advanced } = await openWith();
  select("KeyQ");
  await advanced.applyComboKey();
  const bindings = [
    // Both layers and the macros are read, and the macro is written and read again before its key.
    ["Macro", 5, advanced.applyMacro],
    ["Combo key", 1, advanced.applyComboKey],
  ] as const;
  // Makes the second combo differ from the stored one. Otherwise, the name couldn't tell a kept
  // action from a new one.
  dom.comboKey3.value = "KeyV";
  for (const [label, after, bind] of bindings) {
    // The buttons show the previous result until another key is selected.
    select("KeyW");
    select("KeyQ");
    keyboard.fail("ignore-write", { after });
    expect([await bind(), shown("KeyQ")]).toEqual([false, "L-Ctrl+C"]);
    expect(logged()[0]).toBe(`${label} failed: Firmware read-back failed for 1 key. Not changed: Q.`);
  }
});

test("advanced remaps can only be assigned if a single key is selected", async () => {
  const { page, dom, select, indexOf, advanced, memory } = await openWith();
  page.selection.setGestureSelection([indexOf("KeyQ"), indexOf("KeyW")]);
  page.advanced.renderAdvancedRemapAvailability();
  // Neither key is written: KeyQ still has kind 0, not the 19 of a combo.
  expect([await advanced.applyComboKey(), memory().keys.KeyQ?.base[0]]).toEqual([false, 0]);
  // Reading the macros concerns no particular key, so its button stays available.
  expect([dom.applyMacroButton.disabled, dom.readMacroButton.disabled]).toEqual([true, false]);
  select("KeyQ");
  expect(await advanced.applyComboKey()).toBe(true);
});

test("the page says what the connected keyboard can't do, unless another model is on screen", async () => {
  const { state, dom, page, advanced } = await openWith();
  const drawer = dom.advancedRemaps.querySelector('[data-advanced-remap="rs"]') as HTMLDetailsElement;
  drawer.open = true;
  const visible = () =>
    [...drawer.querySelectorAll<HTMLElement>(".drawer-body > *")].filter(({ hidden }) => !hidden);
  // Takes the feature away from the connected keyboard. Only the note may be left visible in the
  // drawer then.
  state.deviceInfo = { ...state.deviceInfo, isRS: false };
  page.advanced.renderAdvancedRemapAvailability();
  expect(visible().map(({ textContent }) => textContent)).toEqual(["RI75 RO doesn't support this feature."]);
  expect(await advanced.applyAdvancedKey("RS")).toBe(false);
  // The answer of the connected keyboard doesn't apply to another model, so the drawer's 3 usual
  // blocks return and none of its controls stays disabled.
  await page.readIn.setLayout(ALUMINIUM);
  expect([visible().length, drawer.querySelectorAll(":disabled").length]).toEqual([3, 0]);
});
