/*
 * Drives the volume sliders and mute switches against a simulated Windows, and checks what gets
 * written, shown and saved. The page calls the simulation through the desktop bridge, and the
 * simulation records the changes requested. Calls take effect at once, but their answers can be
 * held and released one at a time, which fixes how writes, reads and user input overlap.
 */
import { expect, test } from "vitest";
import { openHeadset } from "./test/open-headset";
import { TestWindows } from "./test/windows";

test("after a quick drag, only a few levels are written, and the last one is set", async () => {
  const windows = new TestWindows();
  const { dom, move, settled, status, saveActiveProfile } = await openHeadset("sound", { windows });
  const slider = dom.ovCordaOutputVolume;
  windows.holdAnswers();
  // The first level is written immediately. While its answer is held, 35 and 50 only replace the
  // target, so 35 is never written.
  for (const level of [20, 35, 50]) move(slider, level, false);
  await windows.answer();
  move(slider, 80);
  expect(slider.value).toBe("80");
  await windows.answer();
  // The released slider asked for a save, but that waits until Windows has confirmed 80.
  expect(saveActiveProfile).not.toHaveBeenCalled();
  await windows.answer();
  await settled();
  expect(windows.changes).toEqual(["volume render 20", "volume render 50", "volume render 80"]);
  expect(status()).toBe("Speakers (OV Corda): volume 80% · Windows readback matched");
  expect(dom.ovCordaOutputVolumeValue.textContent).toBe("80%");
  expect(saveActiveProfile).toHaveBeenCalledOnce();
});

// With steps of 16, 50 becomes round(3.125) × 16 = 48, which counts as settled and is saved. The
// microphone already starts at 80, so the second case saves without writing. A failed write saves
// nothing, and the slider returns to 80.
test.each([
  { level: 50, coarseness: 16, shown: "48", writes: 1, saves: 1, says: "Windows set volume to 48%" },
  { level: 80, coarseness: 1, shown: "80", writes: 0, saves: 1, says: "OV Corda ready" },
  { level: 50, failure: "Windows is busy.", shown: "80", writes: 1, saves: 0, says: "Windows is busy." },
])("the microphone is set to $level: $says", async ({ level, shown, writes, saves, says, ...trouble }) => {
  const windows = new TestWindows();
  const { dom, move, settled, status, saveActiveProfile } = await openHeadset("microphone", { windows });
  // Set after opening, so that the page's first read succeeds.
  Object.assign(windows, trouble);
  move(dom.ovCordaInputVolume, level);
  // The write has already picked up its failure. Clearing it here lets the read that follows the
  // failed write find the real level.
  windows.failure = "";
  await settled();
  expect(dom.ovCordaInputVolume.value).toBe(shown);
  expect(status()).toContain(says);
  expect(windows.changes).toHaveLength(writes);
  expect(saveActiveProfile).toHaveBeenCalledTimes(saves);
});

test("a level that was set while profiles were busy is saved afterwards, once", async () => {
  const windows = new TestWindows();
  const { dom, move, settled, profiles, saveActiveProfile } = await openHeadset("sound", { windows });
  profiles.busy = true;
  // Both levels are released and settled while profiles are busy, yet they must share one save.
  for (const level of [30, 40]) {
    move(dom.ovCordaOutputVolume, level);
    await settled();
  }
  expect(saveActiveProfile).not.toHaveBeenCalled();
  profiles.busy = false;
  await expect.poll(() => saveActiveProfile.mock.calls.length).toBe(1);
});

test("a read that began before a change doesn't bring the old level back", async () => {
  const windows = new TestWindows();
  const { dom, controller, move, settled } = await openHeadset("sound", { windows });
  windows.holdAnswers();
  controller.setSection("sound");
  // Taking the read's answer out of the queue lets the write's answer overtake it. The read still
  // carries the old level, 64.
  const [answerRead] = [windows.takeAnswer()];
  move(dom.ovCordaOutputVolume, 30);
  await windows.answer();
  expect(dom.ovCordaOutputVolume.value).toBe("30");
  // The write has stored a newer answer since this read began, so the read's result for the output
  // is dropped.
  answerRead?.();
  await settled();
  expect(dom.ovCordaOutputVolume.value).toBe("30");
});

test("a switch keeps the focus, and shows the state in Windows", async () => {
  const windows = new TestWindows();
  const { dom, settled, status, saveActiveProfile } = await openHeadset("sound", { windows });
  const output = dom.ovCordaOutputMute;
  output.focus();
  output.click();
  // The switch shows the user's choice before Windows answers, and stays enabled because disabling
  // it would lose the focus.
  expect([output.checked, document.activeElement]).toEqual([false, output]);
  // Switch back before Windows has answered.
  output.click();
  await settled();
  // Checked means audible, so switching off sends mute true. Both changes arrive, in the order of
  // the clicks.
  expect(windows.changes).toEqual(["mute render true", "mute render false"]);
  output.click();
  await settled();
  expect(status()).toBe("Speakers (OV Corda): muted");
  const { length } = saveActiveProfile.mock.calls;

  // The failure stays set, so the read after the failed change fails too. With no known endpoint,
  // the switch shows off.
  windows.failure = "No such endpoint.";
  output.click();
  await settled();
  expect([output.checked, status()]).toEqual([false, "No such endpoint."]);
  expect(saveActiveProfile).toHaveBeenCalledTimes(length);
});

test("without the headset in Windows, the page says what helps", async () => {
  const windows = new TestWindows();
  windows.away = "endpoint-disabled";
  const { dom } = await openHeadset("sound", { windows });
  expect(dom.ovCordaOutputEndpoint.textContent).toContain("OV Corda playback is disabled.");
  expect(dom.ovCordaInputEndpoint.textContent).toContain("OV Corda microphone is disabled.");
  // An unknown level is shown as dashes, not as the slider's minimum.
  expect([dom.ovCordaOutputVolume.disabled, dom.ovCordaOutputVolumeValue.textContent]).toEqual([true, "--"]);
  expect(dom.ovCordaOutputVolume.getAttribute("aria-valuetext")).toBe("Unavailable");
});

test("in a browser, the sound settings of Windows are unavailable", async () => {
  // No simulated Windows is passed, so the page finds no bridge and shows the same hint whatever
  // the endpoints are.
  const { dom } = await openHeadset("sound");
  expect(dom.ovCordaOutputEndpoint.textContent).toBe("Open this page in the Orvanta Studio Windows app.");
  expect([dom.ovCordaOutputVolume.disabled, dom.ovCordaOutputMute.disabled]).toEqual([true, true]);
});
