import type { AuthState } from "../../../core/state/account";
import { withTimeout } from "../with-timeout";

export const PROFILE_AVATAR_BUCKET = "profile-avatars";
export const MAX_PROFILE_AVATAR_BYTES = 2 * 1024 * 1024;

const TYPES = ["image/jpeg", "image/png", "image/webp"];
const SIGNED_FOR_SECONDS = 7 * 24 * 60 * 60;

interface Failure {
  message: string;
}

interface Bucket {
  upload(
    path: string,
    file: File,
    options: { cacheControl: string; contentType: string; upsert: boolean },
  ): Promise<{ error: Failure | null }>;
  remove(paths: string[]): Promise<{ error: Failure | null }>;
  createSignedUrls(
    paths: string[],
    seconds: number,
  ): Promise<{ data: { path: string | null; signedUrl: string }[] | null; error: Failure | null }>;
}

export interface AvatarStorage {
  upload(path: string, file: File): Promise<void>;
  remove(path: string): Promise<void>;
  /** Returns an address for each path, valid for a week. Pictures that don't exist are missing. */
  sign(paths: readonly string[]): Promise<Map<string, string>>;
}

/** Returns access to the account's pictures in the cloud, or null if no user is signed in. */
export function openAvatarStorage({ client, user }: AuthState, bucketName: string): AvatarStorage | null {
  if (!client || !user) return null;
  const bucket = () => (client as { storage: { from(name: string): Bucket } }).storage.from(bucketName);
  const check = ({ error }: { error: Failure | null }) => {
    if (error) throw new Error(error.message);
  };
  return {
    async upload(path, file) {
      check(await bucket().upload(path, file, { cacheControl: "0", contentType: file.type, upsert: true }));
    },
    async remove(path) {
      check(await bucket().remove([path]));
    },
    async sign(paths) {
      const answer = await withTimeout(bucket().createSignedUrls([...paths], SIGNED_FOR_SECONDS));
      check(answer);
      const signed = (answer.data ?? []).filter(({ path, signedUrl }) => path && signedUrl);
      return new Map(signed.map(({ path, signedUrl }) => [path ?? "", versionedAvatarUrl(signedUrl)]));
    },
  };
}

/** Returns a different address for the same picture, so that the browser loads it again. */
export function versionedAvatarUrl(signedUrl: string): string {
  return signedUrl && `${signedUrl}${signedUrl.includes("?") ? "&" : "?"}v=${Date.now()}`;
}

/** Joins names to a path. Returns "" if any is empty or contains a slash. */
export function avatarPathOf(...parts: readonly string[]): string {
  return parts.every((part) => part && !part.includes("/")) ? [...parts, "avatar"].join("/") : "";
}

/** Throws an error that says what is wrong with the file. */
export async function validateProfileAvatarFile(file: File | null, maxBytes: number): Promise<void> {
  if (!file || !TYPES.includes(file.type)) throw new Error("Choose a JPG, PNG, or WebP image.");
  if (file.size > maxBytes) throw new Error("Avatars must be 2 MB or smaller.");
  try {
    (await createImageBitmap(file)).close();
  } catch {
    throw new Error("The selected file is not a readable image.");
  }
}

/** Opens a file chooser. Call it only in response to a click. */
export function chooseAvatarFile(onFile: (file: File) => unknown): void {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = TYPES.join();
  input.addEventListener("change", () => {
    const file = input.files?.[0];
    if (file) onFile(file);
  });
  input.click();
}
