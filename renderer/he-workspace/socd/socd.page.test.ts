/*
 * Runs the SOCD section in a whole studio page with a simulated keyboard, from clicks on the page
 * to the rules in the keyboard's memory. Each test opens the page, connects a model and turns SOCD
 * on before it stages or saves a rule. `rules` shows what the keyboard holds, while `pair` and
 * `editor` show what the user sees.
 */
import { expect, test } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { press } from "../../core/test/press";
import { openTestBench } from "../../studio/test/bench";

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";

async function openSocd() {
  const desk = await openTestBench();
  const { state, dom, page, bench } = desk;
  const connect = async (modelKey: string) => {
    const keyboard = await bench.plug(modelKey);
    bench.choose(modelKey);
    expect(await page.connection.connectDevice(false, null, modelKey)).toBe(true);
    page.keymap.refreshKeySelects();
    state.activeTab = "socd";
    // Reads the memory anew on each call. A free slot becomes null, so slots can be compared by
    // their place.
    const rules = () => (keyboard.memory() as Memory).socd.rules.map((rule) => rule?.keys ?? null);
    return { keyboard, rules };
  };
  return {
    ...desk,
    connect,
    // Finds a button by the text it shows at the moment, so a button that has turned into a
    // question is found by that question.
    shortcut: (name: string) =>
      [...dom.axisBars.querySelectorAll("button")].find(({ textContent }) => textContent === name) ?? null,
    editor: () =>
      [dom.socdEditorTitle, dom.socdEditorHint, dom.applySocdButton].map((part) => part.textContent),
    pair: () => [dom.socdKey1.value, dom.socdKey2.value],
  };
}

/**
 * HID usages, as the keyboard's memory holds them. The editor's key fields use codes such as
 * `KeyW` instead.
 */
const [A, D, W, S, LEFT, RIGHT] = [4, 7, 26, 22, 0x50, 0x4f];

test("the first rule can be saved at once, and the next ones use other keys and slots", async () => {
  const { dom, page, connect, shortcut, editor, pair } = await openSocd();
  const { rules } = await connect(OV75);
  await page.socd.applySocdPower(true);
  // The elements are evaluated in order, so the memory and the hint are read after the save has
  // ended.
  expect([await press(dom.applySocdButton), rules()[0], editor()[1]]).toEqual([true, [A, D], ""]);
  dom.newSocdButton.click();
  expect(pair()).toEqual(["KeyW", "KeyS"]);
  page.core.clearButtonFeedback(dom.applySocdButton);
  await press(dom.applySocdButton);
  expect(await press(shortcut("Arrows"))).toBe(true);
  // A and D already have slot 0, so this shortcut takes no new slot and slot 3 stays free.
  expect(await press(shortcut("WASD"))).toBe(true);
  expect(rules().slice(0, 4)).toEqual([[A, D], [W, S], [LEFT, RIGHT], null]);
});

test("rules that follow each other at once get slots of their own", async () => {
  const { dom, page, connect, shortcut } = await openSocd();
  const { rules } = await connect(OV75);
  await page.socd.applySocdPower(true);
  page.socd.stageSocdRule({ key1: "KeyW", key2: "KeyS", slot: 0, mode: 0 });
  await press(dom.applySocdButton);
  // Both shortcuts start before either is awaited. Slot 0 holds W and S, so they must take slots 1
  // and 2, and the new rule already shows slot 3 while they are still being written.
  const begun = [press(shortcut("WASD")), press(shortcut("Arrows"))];
  dom.newSocdButton.click();
  expect(dom.socdIndexInput.value).toBe("3");
  expect(await Promise.all(begun)).toEqual([true, true]);
  expect(rules().slice(0, 4)).toEqual([[W, S], [A, D], [LEFT, RIGHT], null]);
});

test("a question stays while the shortcuts are drawn again", async () => {
  const { page, connect, shortcut } = await openSocd();
  const { rules } = await connect(OV75);
  await page.socd.applySocdPower(true);
  await press(shortcut("WASD"));
  // The first click only turns the button into a question. The redraw that follows must not turn
  // it back.
  shortcut("Clear")?.click();
  page.sidePanel.renderAxisBars();
  expect(await press(shortcut("Delete all rules?"))).toBe(true);
  expect(rules()[0]).toBeNull();
});

test("an unfinished rule for one keyboard isn't kept for the next", async () => {
  const { dom, page, connect, pair } = await openSocd();
  const { keyboard } = await connect(OV75);
  await page.socd.applySocdPower(true);
  // Staged but never applied. If it were kept, the second keyboard would open with E and F in slot
  // 7.
  page.socd.stageSocdRule({ key1: "KeyE", key2: "KeyF", slot: 7, mode: 2 });
  keyboard.unplug();
  await page.readIn.setLayout(ALUMINIUM);
  await connect(ALUMINIUM);
  expect([...pair(), dom.socdEditorTitle.textContent]).toEqual(["KeyA", "KeyD", "Slot #0"]);
});
