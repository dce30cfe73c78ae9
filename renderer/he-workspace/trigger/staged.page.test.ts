/*
 * Follows trigger settings through the whole page, from a click on a preset to the keyboard and
 * back to the labels. openTriggers() connects a bench keyboard and starts the live view, and its
 * helpers then select keys, press them and read what is shown.
 */
import { expect, test } from "vitest";
import { openTestBench } from "../../studio/test/bench";

const OV75 = "VE75VIRADU";

async function openTriggers() {
  const desk = await openTestBench();
  const { bench, state, dom, page, indexOf } = desk;
  const keyboard = await bench.plug(OV75);
  bench.choose(OV75);
  expect(await page.connection.connectDevice(false, null, OV75)).toBe(true);
  await page.live.syncLiveTriggerTest();
  const { triggerPresetGroup, triggerPalette: tuner, applyTriggerButton: apply } = dom;
  return {
    ...desk,
    keyboard,
    hairline: triggerPresetGroup.querySelector<HTMLElement>('[data-travel-mm="0.8"]'),
    // Calling this without codes empties the selection.
    select(...codes: string[]) {
      state.selected = new Set(codes.map(indexOf));
      page.heWorkspace.renderKeyboard();
    },
    shown: () => ({
      actuation: dom.triggerTravelValue.textContent,
      subject: dom.triggerSelectedLabel.textContent,
      offersApply: apply.classList.contains("is-primary"),
    }),
    /** Presses a key. Returns what the panel, the tuner and the cap say about it. */
    async pressed(code: string, millimeters: number) {
      // The depth reaches the page some time after the press. The labels and the cap are read only
      // once the panel shows the new depth, or they could still describe the last one.
      keyboard.press(code, millimeters);
      await expect.poll(() => dom.liveDepthValue.textContent).toBe(`${millimeters.toFixed(1)} mm`);
      const cap = state.keyButtonCache.get(indexOf(code));
      return [
        dom.triggerStateLabel.textContent,
        tuner.querySelector(".key-state")?.textContent,
        cap?.classList.contains("is-actuated"),
      ];
    },
  };
}

test("a key's state depends on its stored settings, and new ones are marked until they are applied", async () => {
  const { dom, page, press, select, hairline, shown, pressed } = await openTriggers();
  select("KeyJ");
  const stored = { actuation: "1.5", subject: "Selected key", offersApply: false };
  expect(shown()).toEqual(stored);
  hairline?.click();
  const staged = { actuation: "0.8", subject: "Not applied", offersApply: true };
  expect(shown()).toEqual(staged);
  // The stored 1.5 mm still decides here. If the staged 0.8 mm already counted, the key would be
  // active at 1.2 mm.
  expect(await pressed("KeyJ", 1.2)).toEqual(["Armed", "Armed", false]);

  // Changing tabs and coming back must not drop the draft.
  page.navigation.setTab("performance");
  page.navigation.setTab("trigger");
  expect(shown()).toEqual(staged);
  await press(dom.applyTriggerButton);
  expect(shown()).toEqual({ ...stored, actuation: "0.8" });
  expect(await pressed("KeyJ", 3.7)).toEqual(["Active", "Active", true]);
  // All these depths are past the new 0.8 mm, so the direction decides: rising from 3.7 to 2.3 mm
  // releases the key, and sinking by 0.3 mm presses it again.
  expect(await pressed("KeyJ", 2.3)).toEqual(["Armed", "Armed", false]);
  expect(await pressed("KeyJ", 2.6)).toEqual(["Active", "Active", true]);
});

test("without a selection, the last key's settings aren't shown", async () => {
  const { select, hairline, shown } = await openTriggers();
  select("KeyJ");
  hairline?.click();
  select();
  // The 0.8 mm staged for the key must be gone, together with the offer to apply it.
  expect(shown()).toEqual({ actuation: "1.5", subject: "No key selected", offersApply: false });
});
