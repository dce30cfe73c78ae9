/*
 * Tests how a profile's settings get to the dongle, Windows and the equalizer driver, and which
 * settings win when the user changes something meanwhile. `openProfiles` opens the sound section
 * and adds helpers: `snapshot` returns the current settings as profile data, `with` makes a
 * changed copy, and `take` loads one as if the user had chosen it. `TestWindows` plays the sound
 * settings of Windows and can hold back, delay or refuse answers. While `profiles.busy` is set,
 * changes wait to be saved, which is how the tests bring a change and a loading profile together.
 */
import { expect, test } from "vitest";
import type { ProfileData } from "../../core/state/profiles";
import { OV_CORDA_EQ_PRESETS } from "./equalizer-presets";
import type { HeadsetProfile } from "./profile";
import { openHeadset } from "./test/open-headset";
import { TestWindows } from "./test/windows";

type Options = Parameters<typeof openHeadset>[1];

async function openProfiles(options?: Options) {
  const page = await openHeadset("sound", options);
  const { driver } = page;
  await driver.hydrate();
  const snapshot = () => driver.snapshot() as ProfileData & { ovCorda: HeadsetProfile };
  return {
    ...page,
    snapshot,
    // Replaces whole settings, without merging: a new `output` needs both `enabled` and `volume`.
    // The page's own settings stay as they are.
    with(change: Partial<HeadsetProfile>): ProfileData {
      const data = snapshot();
      return { ...data, ovCorda: { ...data.ovCorda, ...change } };
    },
    // Loads a profile in the two steps the driver expects: `apply` first, then `sync`. Without
    // `isChosen: false`, `sync` treats it as the user's choice, so it may also set the volume.
    async take(data: ProfileData) {
      await driver.apply(data, { silent: true });
      return driver.sync({ name: "Other", data }, { logResult: true });
    },
  };
}

/**
 * Has a value for the finish, both features, both volumes and the equalizer, so that a test can
 * notice one that gets lost.
 */
const OTHER: Partial<HeadsetProfile> = {
  skin: "white",
  features: { surround: true, aiNoiseReduction: true },
  output: { enabled: false, volume: 30 },
  input: { enabled: true, volume: 55 },
  equalizer: { enabled: true, bands: [8, 7, 5, 3, 1, 0, -1, -1, 0, 1] },
};

test("a profile is written to the dongle, Windows and the driver, and so is the previous one", async () => {
  const windows = new TestWindows();
  const { headset, snapshot, with: profileWith, take } = await openProfiles({ windows, dongle: true });
  const first = snapshot();
  expect(first).toMatchObject({ app: "Orvanta Studio", version: 2, layout: "OVCORDA" });
  const other = profileWith(OTHER);
  expect(await take(other)).toBe(true);
  expect(snapshot().ovCorda).toEqual(other.ovCorda);
  // A switched-off output is a muted one in Windows. Its volume of 30 is written all the same.
  expect(windows.endpoints).toMatchObject({ render: { volume: 30, muted: true }, capture: { volume: 55 } });
  expect(windows.equalizer.bands).toEqual(OTHER.equalizer?.bands);
  expect(headset?.memory()).toMatchObject({ 2: [1, 2, 5], 14: [1, 3] });
  // Remembers how many changes there were, to look only at those of the second load.
  const { length } = windows.changes;
  await take(other);
  // The same profile again leaves volumes and mutes alone, because Windows already has them.
  expect(windows.changes.slice(length)).toEqual(["apply"]);
  await take(first);
  expect(snapshot().ovCorda).toEqual(first.ovCorda);
});

test("only a profile that the user chooses changes the volume", async () => {
  const windows = new TestWindows();
  const {
    driver,
    controller,
    dom,
    move,
    settled,
    snapshot,
    with: profileWith,
    take,
    saveActiveProfile,
  } = await openProfiles({ windows });
  const other = profileWith({ output: { enabled: true, volume: 33 } });
  await take(other);
  // The volume changes outside the page, as it does with the volume keys.
  windows.endpoints.render.volume = 12;
  saveActiveProfile.mockClear();
  controller.setSection("sound");
  await settled();
  // The same profile loads again, but not by the user's choice. Windows must stay at 12, while the
  // profile keeps its 33 and isn't saved with the 12.
  await driver.sync({ name: "Other", data: other }, { logResult: true, isChosen: false });
  expect([windows.endpoints.render.volume, snapshot().ovCorda.output?.volume]).toEqual([12, 33]);
  expect(saveActiveProfile).not.toHaveBeenCalled();

  // Windows doesn't answer for now, so the move to 20 is still under way at the next check.
  windows.holdAnswers();
  move(dom.ovCordaOutputVolume, 20);
  // Another change may be saved before Windows has set the volume.
  expect(snapshot().ovCorda.output?.volume).toBe(33);
  windows.answerAll();
  await settled();
  // Saved once, after Windows has confirmed the volume. Before that, the profile would have got a
  // value that might still fail.
  expect(saveActiveProfile).toHaveBeenCalledOnce();
  expect(snapshot().ovCorda.output?.volume).toBe(20);
  // Now the user chooses the profile, so its 33 replaces the 20.
  await take(other);
  expect(windows.endpoints.render.volume).toBe(33);
});

test("a profile that loads doesn't replace a change that it doesn't have yet", async () => {
  const windows = new TestWindows();
  const { driver, profiles, settled, with: profileWith } = await openProfiles({ windows });
  const data = profileWith({ equalizer: { enabled: true, bands: [...OV_CORDA_EQ_PRESETS.fps] } });
  // The profiles are busy, so the preset chosen next can't be saved yet. The profile that loads
  // still has the "fps" levels and would overwrite it.
  profiles.busy = true;
  document.querySelector<HTMLElement>('[data-corda-eq-preset="voice"]')?.click();
  await driver.sync({ name: "Default profile", data }, { logResult: true, isChosen: false });
  expect(windows.equalizer.bands).toEqual(OV_CORDA_EQ_PRESETS.voice);
  // A profile that is chosen later doesn't get this change.
  profiles.busy = false;
  // Lets the waiting change be saved. After that it belongs to the earlier profile and no longer
  // holds back the levels of the next one.
  await settled();
  await driver.sync({ name: "Other", data }, { logResult: true });
  expect(windows.equalizer.bands).toEqual(OV_CORDA_EQ_PRESETS.fps);
});

test.each([true, false])(
  "settings that are changed while their profile is loading are the only ones it gets (chosen: %s)",
  async (isChosen) => {
    const windows = new TestWindows();
    // Windows differs from the profile in both values, so the test can tell whether each was
    // written.
    Object.assign(windows.endpoints.render, { volume: 30, muted: true });
    const page = await openProfiles({ windows });
    const { driver, controller, dom, move, settled, profiles, snapshot, with: profileWith } = page;
    const data = profileWith({
      output: { enabled: true, volume: 70 },
      input: { enabled: true, volume: 55 },
      equalizer: { enabled: true, bands: [...OV_CORDA_EQ_PRESETS.fps] },
    });
    profiles.busy = true;
    // A chosen profile is applied before the user's changes, and one that loads by itself after
    // them. Both orders must lead to the same settings.
    if (isChosen) await driver.apply(data, { silent: true });
    dom.ovCordaInputMute.click();
    move(dom.ovCordaOutputVolume, 20);
    move(document.querySelector('[data-corda-eq-band="0"]') as HTMLInputElement, 9);
    await settled();
    // Puts the three changes into the loaded data: the volume of 70 becomes 20, the input is
    // switched off and the first band becomes 9. Everything else stays as the profile has it, such
    // as the input's 55.
    const profile = { name: "Game", data: controller.withUnsavedChanges(data) };
    if (!isChosen) await driver.apply(profile.data, { silent: true });
    await driver.sync(profile, { logResult: true, isChosen });
    // Each setting mixes both sources: the changed value comes from the user, its neighbours from
    // the profile. `with` returns a copy, so the shared preset isn't changed.
    const expected = {
      output: { enabled: true, volume: 20 },
      input: { enabled: false, volume: 55 },
      equalizer: { enabled: true, bands: OV_CORDA_EQ_PRESETS.fps.with(0, 9) },
    };
    expect(profile.data.ovCorda).toMatchObject(expected);
    expect(snapshot().ovCorda).toMatchObject(expected);
    expect(windows).toMatchObject({
      // Only a profile that the user chooses makes a muted headset audible.
      endpoints: { render: { volume: 20, muted: !isChosen }, capture: { volume: 55, muted: true } },
      equalizer: expected.equalizer,
    });
  },
);

test("in a browser, a profile keeps the sound that only the desktop app can read", async () => {
  const { driver, snapshot, with: profileWith, take } = await openProfiles({ dongle: true });
  // Without the desktop app, these sound settings can't be read and are null, which is different
  // from switched off.
  expect(snapshot().ovCorda).toMatchObject({ features: { surround: false }, output: null, equalizer: null });
  await take(profileWith(OTHER));
  // Nothing could be written to Windows, but the snapshot must still return the profile's sound
  // settings. Otherwise the next save would erase them.
  expect(snapshot().ovCorda).toMatchObject(OTHER);
  expect(driver.connected?.()).toBe(true);
});

// 64 is the volume that `TestWindows` begins with. Choosing it looks like no change to code that
// forgets that the profile's 33 is being written.
test.each([20, 64])(
  "volume %i, chosen while Windows gets the profile's, is set afterwards",
  async (level) => {
    const windows = new TestWindows();
    const {
      driver,
      dom,
      move,
      settled,
      profiles,
      snapshot,
      with: profileWith,
    } = await openProfiles({ windows });
    const data = profileWith({ output: { enabled: true, volume: 33 } });
    profiles.busy = true;
    windows.holdAnswers();
    // Not awaited, because it can't finish while Windows holds back its answer.
    const loading = driver.sync({ name: "Game", data }, { logResult: true });
    // The slider must move after Windows was asked for the profile's volume, not before.
    await expect.poll(() => windows.isAsked).toBe(true);
    // Two moves during one request: the first value, 10, is outdated before it can be set, and the
    // last one must win.
    for (const each of [10, level]) move(dom.ovCordaOutputVolume, each);
    // Windows answers one request at a time.
    while (windows.isAsked) await windows.answer();
    windows.answerAll();
    await loading;
    await settled();
    expect([windows.endpoints.render.volume, snapshot().ovCorda.output?.volume]).toEqual([level, level]);
  },
);

test("a change made before there was a profile doesn't go into the one that is chosen next", async () => {
  const windows = new TestWindows();
  const page = await openProfiles({ windows });
  const { dom, move, settled, saveActiveProfile, with: profileWith, take } = page;
  const other = profileWith({ input: { enabled: true, volume: 55 } });
  // There is no profile that could take the change, so saving it fails.
  saveActiveProfile.mockReturnValue(false);
  move(dom.ovCordaInputVolume, 33);
  await settled();
  saveActiveProfile.mockReturnValue(true);
  await take(other);
  // The 33 belonged to no profile. If it were still waiting as an unsaved change, it would replace
  // the chosen profile's 55.
  expect(windows.endpoints.capture.volume).toBe(55);
});

test("a change that Windows confirms too late is kept", async () => {
  const windows = new TestWindows();
  const { dom, move, settled, snapshot, saveActiveProfile } = await openProfiles({ windows });
  const band = document.querySelector('[data-corda-eq-band="0"]') as HTMLInputElement;
  // The equalizer is switched on in Windows beforehand, so that moving a band is the only change
  // made to it.
  windows.equalizer.enabled = true;
  const changes = [
    () => move(dom.ovCordaOutputVolume, 20),
    () => move(dom.ovCordaInputVolume, 30),
    () => dom.ovCordaOutputMute.click(),
    () => dom.ovCordaInputMute.click(),
    () => move(band, 9),
  ];
  for (const change of changes) {
    // Cleared for each change, so that an earlier save can't count for a later one.
    saveActiveProfile.mockClear();
    // Windows reports a timeout, although the change does take effect. The page must not take the
    // error as proof that nothing has changed.
    Object.assign(windows, { failure: "Windows PowerShell did not finish in time.", isLate: true });
    change();
    windows.failure = "";
    await settled();
    // A soft expectation lets the loop go on, so one run reports all the changes that fail. The
    // source text of the change serves as its name.
    expect.soft(saveActiveProfile, String(change)).toHaveBeenCalled();
  }
  // The mute boxes are checked while the sound is on, so after a click they are unchecked and the
  // profile has `enabled: false`.
  expect
    .soft([dom.ovCordaOutputMute.checked, dom.ovCordaInputMute.checked, band.value])
    .toEqual([false, false, "9"]);
  expect(snapshot().ovCorda).toMatchObject({
    output: { enabled: false, volume: 20 },
    input: { enabled: false, volume: 30 },
    equalizer: { bands: [9, 0, 0, 0, 0, 0, 0, 0, 0, 0] },
  });
});

test("changes that weren't saved yet when the headset was unplugged are kept", async () => {
  const windows = new TestWindows();
  const { driver, dom, move, settled, profiles, snapshot } = await openProfiles({ windows });
  // Keeps the three changes unsaved until the headset is gone.
  profiles.busy = true;
  move(dom.ovCordaOutputVolume, 45);
  move(dom.ovCordaInputVolume, 33);
  move(document.querySelector('[data-corda-eq-band="0"]') as HTMLInputElement, 9);
  await settled();
  windows.away = "endpoint-unplugged";
  // Reads the settings again, now that Windows no longer has the headset. The unsaved values must
  // survive that.
  await driver.hydrate();
  expect(snapshot().ovCorda).toMatchObject({
    output: { volume: 45 },
    input: { volume: 33 },
    equalizer: { bands: [9, 0, 0, 0, 0, 0, 0, 0, 0, 0] },
  });
});

test("a headset that was unplugged during changes gets them when it is back", async () => {
  const windows = new TestWindows();
  const page = await openProfiles({ windows, dongle: true });
  const { controller, dom, driver, headset, move, settled, snapshot } = page;
  // The headset disappears from both sides: its dongle, and its endpoints in Windows.
  headset?.unplug();
  windows.away = "endpoint-unplugged";
  dom.ovCordaSurroundToggle.click();
  dom.ovCordaInputMute.click();
  move(dom.ovCordaInputVolume, 33);
  move(document.querySelector('[data-corda-eq-band="0"]') as HTMLInputElement, 9);
  await settled();
  // Taken while the headset is away, so it contains the four changes that no device has yet.
  const profile = { name: "Default profile", data: snapshot() };
  windows.away = "";
  const other = await page.bench.plug("OVCORDA", { granted: true });
  expect(await controller.reconnect()).toBe(true);
  // The user didn't choose this profile, which normally leaves the volume alone. The 33 must be
  // written nevertheless, because the user set it on the page.
  await driver.sync(profile, { logResult: true, isChosen: false });
  expect(other.memory()).toMatchObject({ 2: [1, 2, 5] });
  expect(windows.endpoints.capture).toMatchObject({ muted: true, volume: 33 });
  expect(windows.equalizer.bands[0]).toBe(9);
});

test("a headset gets a change that isn't saved yet and was made on the one that it replaces", async () => {
  const page = await openProfiles({ dongle: true });
  const { bench, controller, dom, driver, headset, profiles, settled, snapshot } = page;
  // Taken before the change, so this profile still has noise reduction switched off.
  const profile = { name: "Game", data: snapshot() };
  profiles.busy = true;
  dom.ovCordaAiNrToggle.click();
  await settled();
  // The second headset is plugged in before the first is removed, so the page has to let go of one
  // and then connect to the other.
  const other = await bench.plug("OVCORDA", { granted: true });
  headset?.unplug();
  await expect.poll(controller.connected).toBe(false);
  expect(await controller.reconnect()).toBe(true);
  // Reconnecting alone doesn't write the change: noise reduction is still off here. The `sync`
  // that follows switches it on, although the profile's data says otherwise.
  expect(other.memory()).toMatchObject({ 14: [0, 3] });
  await driver.sync(profile, { logResult: true, isChosen: false });
  expect(other.memory()).toMatchObject({ 14: [1, 3] });
});

test("a profile that is chosen while the headset is disconnected keeps its settings", async () => {
  const { headset, controller, snapshot, with: profileWith, take } = await openProfiles({ dongle: true });
  headset?.unplug();
  await expect.poll(controller.connected).toBe(false);
  // Loading succeeds without a headset. The settings are kept for the profile, as the snapshot
  // shows.
  expect(await take(profileWith(OTHER))).toBe(true);
  expect(snapshot().ovCorda).toMatchObject(OTHER);
});

test("a profile without sound settings doesn't change those of Windows", async () => {
  const windows = new TestWindows();
  const { driver, take, snapshot } = await openProfiles({ windows });
  expect(driver.connected?.()).toBe(true);
  // The neutral profile has no sound settings, so there is nothing to write, and the snapshot
  // keeps the volume that was read from Windows.
  await take(driver.neutral() as ProfileData);
  expect(windows.changes).toEqual([]);
  expect(snapshot().ovCorda.output).toEqual({ enabled: true, volume: 64 });
});

test("if the equalizer can't be changed, the profile still loads and keeps its levels", async () => {
  const windows = new TestWindows();
  // The driver's levels can be read but not changed, while the volumes still can be.
  windows.noEqualizer = "driver-read-only";
  const { with: profileWith, take, snapshot } = await openProfiles({ windows });
  expect(await take(profileWith(OTHER))).toBe(true);
  // The snapshot has the profile's levels, not the driver's, so saving it doesn't lose them.
  expect(snapshot().ovCorda.equalizer).toEqual(OTHER.equalizer);
});

test("a driver that is installed later gets the profile's equalizer", async () => {
  const windows = new TestWindows();
  windows.noEqualizer = "driver-required";
  const { controller, settled, with: profileWith, take, snapshot } = await openProfiles({ windows });
  await take(profileWith(OTHER));
  windows.noEqualizer = "";
  // Opening this section makes the page look at the driver again, and the levels that were kept
  // are written then.
  controller.setSection("equalizer");
  await settled();
  expect(windows.equalizer).toMatchObject(OTHER.equalizer ?? {});
  expect(snapshot().ovCorda.equalizer).toEqual(OTHER.equalizer);
});

test("refused settings are named, and the others are still written", async () => {
  const windows = new TestWindows();
  const { headset, with: profileWith, take } = await openProfiles({ windows, dongle: true });
  const other = profileWith(OTHER);
  // The dongle accepts writes but doesn't store them, so reading the setting back gives the old
  // value. The high count also covers repeated attempts.
  headset?.fail("ignore-write", { times: 99 });
  windows.coarseness = 50;
  await expect(take(other)).rejects.toThrow("Xear Surround Headphone did not pass device readback.");
  // The error comes at the end: the dongle's refusal didn't keep the equalizer from being written.
  expect(windows.equalizer.bands).toEqual(OTHER.equalizer?.bands);
});

test("another device's data is refused", async () => {
  const { driver, snapshot } = await openProfiles();
  const before = snapshot().ovCorda;
  // The layout names another device. `apply` refuses it at once with false instead of an error,
  // and the settings stay as they were.
  expect(driver.apply({ layout: "PB318" }, { silent: false })).toBe(false);
  expect(snapshot().ovCorda).toEqual(before);
});
