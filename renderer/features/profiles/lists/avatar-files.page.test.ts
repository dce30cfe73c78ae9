/*
 * Checks the validation of picture files, the building of paths and addresses, and the position of
 * the icon picker. These tests need real image decoding and a canvas, but no account or storage.
 */
import { expect, test } from "vitest";
import { accountAvatarPath } from "./account-avatar";
import { avatarPathOf, validateProfileAvatarFile, versionedAvatarUrl } from "./avatar-files";
import { placeIconPicker } from "./icon-picker";

const MAX_BYTES = 2 * 1024 * 1024;

/**
 * Returns a PNG of exactly `bytes` bytes. The zeros appended after the image don't stop it from
 * being decoded, so only the size differs.
 */
async function picture(bytes: number): Promise<File> {
  const canvas = new OffscreenCanvas(2, 2);
  canvas.getContext("2d")?.fillRect(0, 0, 1, 1);
  const png = await canvas.convertToBlob();
  return new File([png, new Uint8Array(bytes - png.size)], "me.png", { type: "image/png" });
}

test("only readable pictures of a supported type and size are accepted", async () => {
  const check = (file: File | null) => validateProfileAvatarFile(file, MAX_BYTES);
  // Exactly the limit is accepted, and one byte more is refused.
  await check(await picture(MAX_BYTES));
  await expect(check(await picture(MAX_BYTES + 1))).rejects.toThrow("Avatars must be 2 MB or smaller.");
  await expect(check(new File(["GIF89a"], "me.gif", { type: "image/gif" }))).rejects.toThrow(
    "Choose a JPG, PNG",
  );
  // The declared type is allowed here, so only decoding can reveal that this isn't an image.
  await expect(check(new File(["text"], "me.png", { type: "image/png" }))).rejects.toThrow(
    "not a readable image",
  );
});

test("a picture's path and address", () => {
  expect(avatarPathOf("mara", "keyboard", "VE75VIRADU", "profile-1")).toBe(
    "mara/keyboard/VE75VIRADU/profile-1/avatar",
  );
  // The slash in "../1" would add a level to the path.
  expect(avatarPathOf("mara", "keyboard", "VE75VIRADU", "../1")).toBe("");
  expect(avatarPathOf("mara", "", "VE75VIRADU", "profile-1")).toBe("");
  expect(versionedAvatarUrl("https://a.test/b")).toMatch(/b\?v=\d+$/);
  expect(versionedAvatarUrl("https://a.test/b?token=1")).toMatch(/token=1&v=\d+$/);
  const recorded = (path: string) =>
    accountAvatarPath({ id: "mara", user_metadata: { ovhe_avatar_path: path } });
  expect(recorded(" mara/account/avatar ")).toBe("mara/account/avatar");
  expect(recorded("someone/account/avatar")).toBe("");
});

// The arrow points at the middle of the trigger: 500 + 36 / 2 = 518 = 490 + 28. Near an edge, the
// picker stays 12 pixels inside the window and the arrow 20 pixels inside the picker.
test.each([
  ["above the picture", { left: 500, top: 400, width: 36 }, { left: 490, top: 89, arrow: 28 }],
  ["at the left edge", { left: 5, top: 400, width: 36 }, { left: 12, top: 89, arrow: 20 }],
  ["at the right edge", { left: 950, top: 400, width: 36 }, { left: 588, top: 89, arrow: 380 }],
  ["below the title bar", { left: 500, top: 200, width: 36 }, { left: 490, top: 52, arrow: 28 }],
])("the icon picker appears %s", (_case, trigger, place) => {
  expect(placeIconPicker(trigger, { width: 400, height: 300 }, 1000, 52)).toEqual(place);
});
