/*
 * Tests deadbands, switch types, polling rate and calibration on a test page whose keyboard is a
 * handful of fake manager methods. Each test passes `setUp` just the methods it needs, creates the
 * part under test itself and then checks the page's state, its controls or what was sent. Hardware
 * tasks run at once instead of queueing, so a test decides the order of answers through the
 * promises its fakes return.
 */
import { expect, test, vi } from "vitest";
import type { HeSdkManager, HeSdkModule } from "../../devices/he-keyboard/sdk-types";
import { openTestPage } from "../../studio/test/page";
import { createRangeFields } from "../../ui/range-fields";
import { createCalibration } from "./calibration";
import { bindPerformance } from "./controls";
import { createDeadband } from "./deadband";
import { createPollRate } from "./poll-rate";
import { createSwitchTypes } from "./switch-type";

/** Sets up a keyboard with three keys. Without a manager it is disconnected. */
function setUp(manager?: Partial<HeSdkManager>) {
  const saveActiveProfile = vi.fn();
  const studio = openTestPage({
    ranges: createRangeFields({ triggerUnitMm: () => 0.1 }),
    profiles: { saveActiveProfile } as never,
    core: {
      sdkExports: () => ({ Key: class {} }) as unknown as HeSdkModule,
      // Without a manager the result is null, which callers treat like a request that failed.
      writeHardware: async (_label, task) => (manager ? task(manager as HeSdkManager) : null),
      hasDevice: () => Boolean(manager),
    },
    keymap: { inDeviceTurn: async (task) => task(manager as HeSdkManager) },
    sidePanel: { renderAxisBars: () => {} },
  });
  // Deadband rendering notices a changed selection only in this tab, and then discards the user's
  // unapplied values.
  studio.state.activeTab = "performance";
  studio.state.layout = { keys: [0, 1, 2].map((index) => ({ index, code: `Key${index}` })) } as never;
  return { ...studio, saveActiveProfile };
}

const entry = (index: number, deadbandTop: number, deadbandBottom: number) => ({
  index,
  deadbandTop,
  deadbandBottom,
});

test("deadbands are written to the selected keys, or to all if none is selected", async () => {
  const setDeadBand = vi.fn<HeSdkManager["setDeadBand"]>(async (list) => list);
  const studio = setUp({ setDeadBand });
  const { applyDeadband } = createDeadband(studio);
  // Set without `touchDeadband`. The keys' known deadbands don't differ, so the slider's value
  // counts anyway.
  studio.dom.deadbandTop.value = "3";

  studio.state.selected = new Set([0, 2]);
  await applyDeadband();
  studio.state.selected.clear();
  await applyDeadband();
  // The second argument lists all three keys even when only two are written, so its length is
  // checked too.
  const written = setDeadBand.mock.calls.map(([entries, keys]) => [entries, keys.length]);
  expect(written).toEqual([
    [[entry(0, 3, 0), entry(2, 3, 0)], 3],
    [[entry(0, 3, 0), entry(1, 3, 0), entry(2, 3, 0)], 3],
  ]);
  expect(studio.saveActiveProfile).toHaveBeenCalledTimes(2);
});

test("the selected key's deadbands are shown, or nothing if the keyboard doesn't report them", () => {
  const studio = setUp();
  const { ingestDeadband } = createDeadband(studio);
  const shown = () => [studio.dom.deadbandTop.value, studio.dom.deadbandBottom.value];
  studio.state.selected = new Set([1]);
  // One answer is wrapped in `data` and the later ones are bare lists. Both forms must be
  // understood.
  ingestDeadband({ data: [entry(0, 1, 2), entry(1, 4, 5)] });
  expect(shown()).toEqual(["4", "5"]);
  // Key 1 is missing from this answer, so there is nothing to show for it and the sliders stay at
  // 4 and 5.
  ingestDeadband([entry(0, 1, 2)]);
  expect(shown()).toEqual(["4", "5"]);
  studio.state.selected.clear();
  // With no selection the sliders stand for all keys and take the first known entry, that of key
  // 0.
  ingestDeadband([entry(0, 1, 2)]);
  expect(shown()).toEqual(["1", "2"]);
});

test("keys with different deadbands keep them, except for the value that the user has set", async () => {
  const setDeadBand = vi.fn<HeSdkManager["setDeadBand"]>(async (list) => list);
  const studio = setUp({ setDeadBand });
  const { state, dom } = studio;
  const deadband = createDeadband(studio);
  // The selected keys differ in the top value (3 and 0) and agree in the bottom one (1), so only
  // the top slider is mixed.
  state.deadband = [entry(0, 3, 1), entry(1, 0, 1), entry(2, 0, 1)];
  state.selected = new Set([0, 1]);
  // This render must come before the slider is touched. It records the selection; otherwise the
  // render inside `touchDeadband` would see a new one, forget the touch and put the slider back to
  // 1.
  deadband.renderDeadband();
  const labels = [dom.deadbandTop, dom.deadbandBottom].map((slider) => slider.getAttribute("aria-valuetext"));
  expect([...labels, dom.deadbandSubject.textContent]).toEqual(["Mixed values", "0.1 mm", "2 keys"]);
  dom.deadbandBottom.value = "2";
  deadband.touchDeadband("deadbandBottom");
  await deadband.applyDeadband();
  // The bottom value 2 goes to both keys, while the untouched top values stay 3 and 0.
  expect(setDeadBand.mock.calls[0]?.[0]).toEqual([entry(0, 3, 2), entry(1, 0, 2)]);
});

test("while a key's deadbands are being written, the sliders show those of the selected key", async () => {
  const studio = setUp({ setDeadBand: async (list) => list });
  const { state, dom } = studio;
  const { applyDeadband, renderDeadband, touchDeadband } = createDeadband(studio);
  state.deadband = [entry(0, 1, 0), entry(1, 4, 5)];
  const shownFor = (index: number) => {
    state.selected = new Set([index]);
    renderDeadband();
    return [dom.deadbandTop.value, dom.deadbandBottom.value];
  };
  expect(shownFor(0)).toEqual(["1", "0"]);
  dom.deadbandBottom.value = "3";
  touchDeadband("deadbandBottom");
  // Not awaited, so that the next lines see the page while the write is pending. Key 0 must
  // already show its new bottom value 3, and key 1 its own 4 and 5.
  const written = applyDeadband();
  expect([shownFor(1), shownFor(0)]).toEqual([
    ["4", "5"],
    ["1", "3"],
  ]);
  await written;
});

test("the answer to an earlier reset doesn't change the sliders", async () => {
  let turn: Promise<unknown> = Promise.resolve();
  // The deadband write answers only after the whole reset has finished, so the reset's result is
  // processed while the newer values are still unwritten.
  const studio = setUp({ resetDeadBand: async () => true, setDeadBand: (list) => turn.then(() => list) });
  const { applyDeadband, resetDeadband } = createDeadband(studio);
  // Assigned before `applyDeadband` is called, because the fake looks at `turn` at the moment of
  // the write.
  turn = resetDeadband();
  studio.dom.deadbandTop.value = "3";
  await applyDeadband();
  expect(studio.dom.deadbandTop.value).toBe("3");
});

test.each([
  ["a bare acknowledgement changes the written keys alone", { success: true }, [1, 7, 1]],
  ["a new list replaces the old one", { data: [0, 1, 2].map((index) => ({ index, switch: 7 })) }, [7, 7, 7]],
])("switch types: %s", async (_name, answer, expected) => {
  const studio = setUp({ setKeyAxis: async () => answer });
  studio.state.keyAxis = [0, 1, 2].map((index) => ({ index, switch: 1 }));
  studio.state.selected = new Set([1]);
  const select = document.createElement("select");
  // The only option of a single-choice select is selected by itself, so 7 is the switch type to
  // apply.
  select.add(new Option("Linear", "7"));
  // Replaces just this control. State and page are still those of the studio, so the result shows
  // up in `studio.state`.
  const switches = createSwitchTypes({ ...studio, dom: { ...studio.dom, axisSwitchSelect: select } });
  await switches.applyAxisToSelected();
  expect(studio.state.keyAxis.map((key) => key.switch)).toEqual(expected);
});

test("a polling rate is shown and saved without a keyboard", async () => {
  const studio = setUp();
  const { setPollRate, renderPerformanceControls } = createPollRate(studio);
  renderPerformanceControls();
  await setPollRate(8);
  // Exactly one segment may be active, so the number of further ones is checked as well.
  const [chosen, ...others] = studio.dom.pollRateGroup.querySelectorAll(".is-active");
  expect([chosen?.textContent, others.length]).toEqual(["8K", 0]);
  expect(studio.saveActiveProfile).toHaveBeenCalledOnce();
});

test("if a keyboard doesn't report its polling rate, a confirmed write counts as successful", async () => {
  // A reported rate of 0 means unknown and is turned into null, so the rate that was written is
  // kept instead of 0.
  const studio = setUp({ setPollRate: async () => true, readPollRate: async () => ({ pollRate: 0 }) });
  await createPollRate(studio).setPollRate(8);
  expect(studio.state.pollRate).toBe(8);
});

test("calibration ends if its start gets no answer or the page is closed, and then the keyboard is read again", async () => {
  // What the fake keyboard itself is doing, as opposed to what the page believes.
  let calibrating = false;
  // The first start is answered with false although the keyboard has begun, like a start whose
  // answer got lost. The second one succeeds.
  const answers = [false, true];
  const studio = setUp({
    startAllKey: async () => {
      calibrating = true;
      return answers.shift();
    },
    stopAllKey: async () => {
      calibrating = false;
      return true;
    },
    // Read after the stop. It turns the idle text from "Needs calibration" into "Ready".
    initInfo: async () => ({ lockKeyEnable: false, isCalibrated: true }),
  });
  const { startCalibration, stopCalibration } = createCalibration(studio);
  studio.state.deviceInfo = { isCalibrated: false };
  const shown = () => [calibrating, studio.dom.calibrationStatus.textContent];

  await startCalibration();
  // The failed start must have sent a stop too, or `calibrating` would still be true.
  expect(shown()).toEqual([false, "Needs calibration"]);
  await startCalibration();
  expect(shown()).toEqual([true, "Calibrating · 0%"]);
  await stopCalibration();
  expect(shown()).toEqual([false, "Ready"]);

  // The other actions are undefined here, which is fine as long as the test doesn't use their
  // controls.
  bindPerformance(studio, { startCalibration, stopCalibration } as Parameters<typeof bindPerformance>[1]);
  answers.push(true);
  await startCalibration();
  dispatchEvent(new Event("pagehide"));
  // Checked without waiting, since a page that is closing can't wait either: the stop must be sent
  // within the event itself.
  expect(calibrating).toBe(false);
});
