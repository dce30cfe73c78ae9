/*
 * Checks how the travel scale converts sliders and ruler when a keyboard reports its step, when
 * another one is connected, and when the stored steps are damaged.
 */
import { beforeEach, expect, test } from "vitest";
import { openTestPage } from "../../studio/test/page";
import { createRangeFields } from "../../ui/range-fields";
import { createTravelScale, type TravelScale } from "./travel-scale";

const PLASTIC = "DT61USQMHMHEPLRGB";
const LARGE = "VE75VIRADU";

// Steps are remembered in local storage by model, so one test's step would otherwise carry over to
// the next.
beforeEach(() => localStorage.clear());

function setUp() {
  const studio = openTestPage({
    core: { hasDevice: () => studio.state.connected },
    ranges: createRangeFields({ triggerUnitMm: () => scale.triggerUnitMm() }),
  });
  const { state, dom } = studio;
  const scale: TravelScale = createTravelScale(studio);
  return {
    ...scale,
    /** Connects another keyboard. The SDK's manager stays the same. */
    connect(layoutName: string) {
      // Each call makes a new `hidDevice` object. The scale compares devices by identity, so even
      // the same model counts as another keyboard.
      Object.assign(state, { layoutName, connected: true, manager: { hidDevice: {} } });
      scale.applyTriggerScaleForLayout(layoutName);
    },
    sliders: () =>
      [dom.triggerTravel, dom.triggerReset, dom.deadbandTop].map(
        ({ min, max, value }) => `${min}..${max}: ${value}`,
      ),
    ruler: () => [...dom.triggerScale.children].map(({ textContent }) => textContent).join(" "),
  };
}

test("finer steps change the sliders, but not the millimeters that they show", () => {
  const { connect, ingestTriggerConfig, sliders, ruler, getTravelMax } = setUp();
  connect(LARGE);
  // Steps of 0.1 mm turn the limits of 4, 2 and 1 mm into 40, 20 and 10.
  expect(sliders()).toEqual(["1..40: 15", "1..20: 5", "0..10: 0"]);
  ingestTriggerConfig({ minUnit: 0.01, maxTriggerTravel: 340 });
  // Travel was 15 steps of 0.1 mm, so it becomes 150 steps of 0.01 mm. Its maximum is the reported
  // 340, while the other two limits still come from 2 and 1 mm.
  expect(sliders()).toEqual(["10..340: 150", "1..200: 50", "0..100: 0"]);
  expect(ruler()).toBe("3.4 1.7 0.0");
  // The second read gets no answer.
  ingestTriggerConfig(null);
  expect(getTravelMax()).toBe(340);
});

test("a keyboard's step is never used for the next one", () => {
  const { connect, ingestTriggerConfig, triggerRaw, getTravelMax } = setUp();
  connect(PLASTIC);
  ingestTriggerConfig({ minUnit: 0.01, maxTriggerTravel: 340 });
  connect(LARGE);
  expect([triggerRaw(1.5), getTravelMax()]).toEqual([15, 40]);
  // Nothing could be read, so the step that this model is known for counts.
  ingestTriggerConfig(null);
  expect(triggerRaw(1.5)).toBe(15);
  connect(PLASTIC);
  // This step was remembered under its model when the keyboard reported it, so it returns without
  // a new read.
  expect(triggerRaw(1.5)).toBe(150);
});

// The records are an array, broken JSON, and a step that isn't valid.
test.each(["[0.01]", "{", '{"VE75VIRADU":7}'])("a damaged record (%s) is ignored", (stored) => {
  localStorage.setItem("ov-he-trigger-units-v1", stored);
  const { connect, ingestTriggerConfig, triggerRaw } = setUp();
  connect(LARGE);
  expect(triggerRaw(1.5)).toBe(15);
  ingestTriggerConfig({ minUnit: 0.05 });
  const reopened = setUp();
  reopened.connect(LARGE);
  // The second page has no report from its keyboard, so the 0.05 mm must come from storage: 1.5 /
  // 0.05 = 30. This shows that the damaged record was replaced.
  expect(reopened.triggerRaw(1.5)).toBe(30);
});
