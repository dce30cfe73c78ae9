/*
 * Tests the profile lists in a real browser page, against a simulated keyboard whose memory shows
 * what was written to it. `openLists` prepares the same start for each test: one model, its
 * Default profile and a signed-in user, with or without a connection. The tests then click, type
 * or call the profile methods, and compare the names, the log, the page and the keyboard's memory.
 * Much of this happens after code has loaded or the keyboard has answered, so they poll for the
 * first visible result before they check the rest.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import { pause } from "../../../devices/hid/pause";
import { openTestBench } from "../../../studio/test/bench";
import { createGamepadController } from "../../gamepad";
import { createProfileController } from "..";
import type { ProfileParts } from "../context";

const OV75 = "VE75VIRADU";

// The expected names and counts assume that nothing is stored from the test before.
beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

/** Opens the lists for a signed-in user, with a connected keyboard. */
async function openLists({ connected = true } = {}) {
  const desk = await openTestBench((studio) => ({
    gamepad: createGamepadController(studio),
    profiles: createProfileController(studio),
  }));
  const { bench, page, state, dom } = desk;
  const profiles = page.profiles as unknown as ProfileParts;
  await profiles.loadStoredProfiles();
  const keyboard = await bench.plug(OV75);
  bench.choose(OV75);
  if (connected) await page.connection.connectDevice();
  state.auth.user = { id: "mara" };
  // This also creates the model's Default profile and makes it the active one, so every test
  // starts with one profile.
  profiles.renderProfileLists();
  return {
    ...desk,
    profiles,
    memory: () => keyboard.memory() as Memory,
    active: () => profiles.currentProfile()?.name,
    names: () => state.profiles.map(({ name }) => name),
    // The newest entry of the log comes first.
    logged: () => state.log[0]?.message,
    button: (name: string, list = dom.profileManagerList) =>
      list.querySelector(`button[aria-label="${name}"]`) as HTMLButtonElement,
    field: () => dom.profileManagerList.querySelector("input") as HTMLInputElement,
    // Changes the A key in the way a user does: selects it on the trigger tab, moves the slider
    // and presses the button that applies it.
    async changeActuation(travel: number) {
      state.activeTab = "trigger";
      state.selected = new Set([state.layout?.keys.find((key) => key.code === "KeyA")?.index ?? -1]);
      page.heWorkspace.renderKeyboard();
      dom.triggerTravel.value = String(travel);
      page.trigger.updateTriggerReadout("travel");
      await desk.press(dom.applyTriggerButton);
    },
  };
}

test("a new profile gets the settings on the page, and after its deletion, the keyboard gets the next one's", async () => {
  const studio = await openLists();
  // Creating a profile saves the page's edits in the active one first, so 12 ends up in both the
  // Default profile and the new one. The later 7 belongs to Profile 2 alone.
  await studio.changeActuation(12);
  await studio.profiles.requestNewProfile();
  expect(studio.active()).toBe("Profile 2");
  await studio.changeActuation(7);
  expect(studio.memory().keys.KeyA?.trigger.actuation).toBe(7);

  await studio.profiles.openProfileManager();
  studio.button("Delete Profile 2").click();
  await expect.poll(() => studio.dom.deleteProfileTitle.textContent).toBe("Delete Profile 2?");
  studio.dom.confirmDeleteProfileButton.click();
  // This is logged after the next profile has been written to the keyboard, so the checks below
  // don't have to poll.
  await expect.poll(studio.logged).toBe("Profile deleted");
  expect(studio.names()).toEqual(["Default profile"]);
  expect(studio.memory().keys.KeyA?.trigger.actuation).toBe(12);
  expect(studio.state.profileBusy).toBe(false);
});

test("a profile created without its keyboard is filled from it later, and a placeholder is never written", async () => {
  const studio = await openLists({ connected: false });
  // The keyboard hasn't been read, so the page has no settings of it to copy. The profile is
  // marked to be filled later.
  const made = await studio.profiles.requestNewProfile();
  expect(made?.data.needsDeviceSeed).toBe(true);
  await studio.profiles.openProfileManager();
  expect(studio.dom.profileManagerList.querySelector(".is-active > .profile-sync")).toHaveProperty(
    "title",
    "Connect this keyboard to finish cloud sync",
  );
  const before = studio.memory();
  await studio.page.connection.connectDevice();
  expect(made?.data.needsDeviceSeed).toBeUndefined();
  // The keyboard hasn't been connected with the Default profile yet.
  const deleted = studio.profiles.deleteLocalProfile(made?.id ?? "");
  // The deletion waits for the user's answer, so it can't be awaited before the button has been
  // clicked.
  await expect.poll(() => studio.dom.deleteProfileOverlay.hidden).toBe(false);
  studio.dom.confirmDeleteProfileButton.click();
  expect(await deleted).toBe(true);
  expect(studio.active()).toBe("Default profile");
  // Neither connecting nor deleting may write. The Default profile is still unfilled too, so it
  // takes its settings from the keyboard instead of replacing them.
  expect(studio.memory()).toEqual(before);
});

test("a new profile waits for settings that are still being loaded", async () => {
  const studio = await openLists({ connected: false });
  let made = Promise.resolve<unknown>(null);
  await studio.page.readIn.whileSettingsAreMixed(async () => {
    // Awaiting the profile in here would never end, because it is created only after this callback
    // has finished.
    made = studio.profiles.requestNewProfile();
    await pause(200);
    expect(studio.names()).toEqual(["Default profile"]);
  });
  expect(await made).toMatchObject({ name: "Profile 2" });
});

test("a model has room for twenty profiles", async () => {
  const studio = await openLists();
  // The Default profile counts too, so 19 new ones make 20.
  for (let count = 1; count < 20; count += 1) await studio.profiles.requestNewProfile();
  expect(studio.names()).toHaveLength(20);
  expect(await studio.profiles.requestNewProfile()).toBeNull();
  // A copy needs room just like a new profile.
  expect(await studio.profiles.requestDuplicateProfile(studio.state.activeProfileId)).toBeNull();
  const detail = "RI75 RO already has 20 profiles. Delete one to make room.";
  expect(studio.state.log[0]).toMatchObject({ message: "Profile limit reached", detail });
  await studio.profiles.openProfileManager();
  expect(studio.dom.profileLimitNote).toMatchObject({ textContent: detail, hidden: false });
});

test("a name that is being typed survives a redraw, and only a valid one is accepted", async () => {
  const studio = await openLists();
  const source = await studio.profiles.requestNewProfile();
  // The emoji takes two UTF-16 units, the 73rd and 74th. The copy's name keeps the 72 letters
  // before it and adds the 7 characters of " - Copy", so no half of the emoji is left over.
  if (source) source.name = `${"n".repeat(72)}🎮 and more`;
  await studio.profiles.openProfileManager();
  const copy = await studio.profiles.requestDuplicateProfile(source?.id ?? "", { keepManagerOpen: true });
  expect(copy?.name).toBe(`${"n".repeat(72)} - Copy`);
  // Duplicating a profile starts renaming the copy, so its field receives the typing below without
  // a click.
  await expect.poll(() => document.activeElement).toBe(studio.field());

  await userEvent.keyboard("Default Profile ");
  studio.state.profileApplyingId = copy?.id ?? "";
  studio.profiles.renderProfileLists();
  // Even the space at the end has to survive, since the user may be about to type another word.
  expect(document.activeElement).toBe(studio.field());
  expect(studio.field().value).toBe("Default Profile ");

  // The capital P and the space at the end don't make this name different from that of the Default
  // profile.
  await userEvent.keyboard("{Enter}");
  expect(studio.field().validationMessage).toContain("reserved");
  await userEvent.clear(studio.field());
  await userEvent.keyboard("{Enter}");
  expect(studio.field().validationMessage).toBe("Enter a profile name.");
  await userEvent.keyboard(" Aim {Enter}");
  expect(copy?.name).toBe("Aim");
  // The field is gone after the renaming, so the focus moves to the button that opened it, which
  // now carries the new name.
  expect(document.activeElement).toBe(studio.button("Rename Aim"));
});

test("the menu's rows are created when it opens, and a click on one switches to its profile", async () => {
  const studio = await openLists();
  const { dom, profiles } = studio;
  await profiles.requestNewProfile();
  // Creating the profile has already loaded the lists, but a closed menu still gets no rows.
  expect(dom.profileSelectMenu.querySelector(".profile-row")).toBeNull();
  profiles.setProfileSelectOpen(true);
  await expect.poll(() => dom.profileSelectMenu.querySelector(".profile-row")).not.toBeNull();
  const rows = [...dom.profileSelectMenu.querySelectorAll<HTMLElement>(".profile-row")];
  expect(rows.map((row) => row.querySelector('[role="menuitemradio"]')?.ariaChecked)).toEqual([
    "false",
    "true",
  ]);
  // Renaming is offered in the manager, not in the menu.
  expect(studio.button("Rename Default profile", dom.profileSelectMenu)).toBeNull();
  // The picture is part of the row here, so clicking it switches profiles and doesn't open the
  // icon picker.
  rows[0]?.querySelector<HTMLElement>(".profile-avatar")?.click();
  await expect.poll(() => dom.profileSelectLabel.textContent).toBe("Default profile");
  expect(dom.profileSelect.classList.contains("is-open")).toBe(false);
});
