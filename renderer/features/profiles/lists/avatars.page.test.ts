/*
 * Runs the profile and account pictures through the real controller, against a simulated backend
 * and keyboard. `openManager` prepares a signed-in user with one active profile and an open
 * manager, and returns helpers that act on the page as a user would. The tests then compare the
 * page, the profile and the backend's row, and wait for log messages because the work continues
 * after a click.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Backend } from "../../../../simulator/backend/backend";
import { openComputer } from "../../../../simulator/backend/test/computer";
import { openTestBench } from "../../../studio/test/bench";
import { createProfileController } from "..";
import type { ProfileParts } from "../context";

/**
 * Replaced by `openManager`, so that the cleanup also works for a test that failed before it had
 * signed in.
 */
let signOut = async () => {};

beforeEach(() => localStorage.clear());
afterEach(async () => {
  await signOut();
  vi.restoreAllMocks();
});

/** Opens the manager for a signed-in user with a profile. */
async function openManager() {
  // Each call has its own backend, so rows and pictures don't carry over between tests.
  const backend = new Backend();
  const { client, userId } = await openComputer(backend, "mara@player.example");
  const desk = await openTestBench((studio) => ({ profiles: createProfileController(studio) }));
  const { state, dom, page, bench } = desk;
  const profiles = page.profiles as unknown as ProfileParts;
  await profiles.loadStoredProfiles();
  await bench.plug("VE75VIRADU");
  bench.choose("VE75VIRADU");
  await page.connection.connectDevice();
  // Puts the user into the state directly, without the sign-in dialog. The user has only an id at
  // first, so no account picture is recorded.
  Object.assign(state.auth, { client, user: { id: userId }, localProfilesReady: true });
  signOut = async () => {
    // The user is removed first, then a sync that is still running is awaited, and only then is
    // the sync state forgotten. Otherwise work of one test could reach into the next.
    state.auth.user = null;
    await state.auth.syncPromise;
    profiles.forgetCloudSync();
  };
  const profile = await profiles.requestNewProfile({ keepManagerOpen: true });
  if (!profile) throw new Error("There is no profile.");
  await profiles.openProfileManager();

  // Looked up anew at each call, because rendering the lists can replace the button.
  const avatar = () =>
    dom.profileManagerList.querySelector(".is-active > .profile-avatar") as HTMLButtonElement;
  return {
    ...desk,
    profile,
    profiles,
    avatar,
    picture: () => avatar().querySelector("img")?.getAttribute("src") ?? "",
    row: () => backend.rows("device_profiles").find((row) => row.client_profile_id === profile.id),
    choose(label: string) {
      avatar().click();
      dom.profileIconPickerGrid.querySelector<HTMLElement>(`[title="${label}"]`)?.click();
    },
    /** Opens the file chooser and chooses a file. */
    async upload(label: string, file: File) {
      // Replaces a single click on a file input, so no real chooser opens. The button and the
      // icons aren't inputs, so their clicks still work normally.
      const chooser = vi.spyOn(HTMLInputElement.prototype, "click").mockImplementationOnce(function (
        this: HTMLInputElement,
      ) {
        const files = new DataTransfer();
        files.items.add(file);
        this.files = files.files;
        // The listener runs synchronously, so the upload has already begun when `choose` returns.
        this.dispatchEvent(new Event("change"));
      });
      this.choose(label);
      expect(chooser).toHaveBeenCalled();
    },
  };
}

async function drawing(): Promise<File> {
  const canvas = new OffscreenCanvas(2, 2);
  canvas.getContext("2d")?.fillRect(0, 0, 1, 1);
  return new File([await canvas.convertToBlob()], "me.png", { type: "image/png" });
}

test("a profile gets a game icon, then an uploaded picture, then an icon again", async () => {
  const studio = await openManager();
  const { profile, dom, state } = studio;
  const lastLogged = () => state.log[0]?.message;
  studio.choose("Dota 2");
  await expect.poll(lastLogged).toBe("Game icon updated");
  expect(dom.profileIconPickerOverlay.hidden).toBe(true);
  expect(document.activeElement).toBe(studio.avatar());
  expect(studio.picture()).toBe("./assets/profile-icons/games/dota-2.webp");
  expect(studio.row()?.payload).toMatchObject({ _ov_profile_avatar_preset: "dota-2" });

  await studio.upload("Upload your own icon", await drawing());
  // The profile is marked as uploading before the first wait, so the button is disabled already.
  expect(studio.avatar().disabled).toBe(true);
  await expect.poll(lastLogged).toBe("Profile avatar updated");
  const path = `${state.auth.user?.id}/keyboard/VE75VIRADU/${profile.id}/avatar`;
  expect(studio.row()).toMatchObject({ avatar_path: path });
  expect(profile).toMatchObject({ avatarPath: path });
  expect(profile.avatarPreset).toBeUndefined();
  const address = studio.picture();
  expect(address).toContain(path);
  expect(studio.avatar().disabled).toBe(false);
  // Every newly signed address ends in the current time. The same address after another sync
  // therefore proves that it was reused and the browser needn't load the picture again.
  await studio.profiles.synchronizeCloudProfiles();
  expect(studio.picture()).toBe(address);

  studio.choose("VALORANT");
  await expect.poll(() => studio.row()?.avatar_path).toBeNull();
  expect(profile.avatarPath).toBeUndefined();
  // Signing must fail now, which shows that choosing an icon deleted the stored file and not just
  // the reference to it.
  const { storage } = state.auth.client as NonNullable<typeof state.auth.client>;
  const { error } = await storage.from("profile-avatars").createSignedUrl(path, 60);
  expect(error).not.toBeNull();
});

test("an account's buttons show its own picture, and never another account's", async () => {
  const studio = await openManager();
  const { state, dom, profiles } = studio;
  vi.spyOn(HTMLInputElement.prototype, "click").mockImplementationOnce(function (this: HTMLInputElement) {
    void drawing().then((file) => {
      const files = new DataTransfer();
      files.items.add(file);
      this.files = files.files;
      this.dispatchEvent(new Event("change"));
    });
  });
  await profiles.requestAccountAvatarUpload();
  await expect.poll(() => state.log[0]?.message).toBe("Account avatar updated");
  expect(dom.accountManagerAvatar.ariaLabel).toBe("Change account avatar");
  // A trigger without a picture gives null here.
  const spots = dom.accountTriggers.map((trigger) => trigger.querySelector("[data-account-avatar] > img"));
  expect(spots).not.toContain(null);

  const { user } = state.auth;
  // This user carries the metadata of the first one. The recorded path doesn't match the new id,
  // so it is refused and the old picture is cleared.
  state.auth.user = { id: "someone", user_metadata: user?.user_metadata };
  expect(await profiles.refreshAccountAvatarUrl()).toBe(false);
  expect(dom.accountManagerAvatar.ariaLabel).toBe("Add account avatar");
});
