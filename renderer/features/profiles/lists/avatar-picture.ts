/*
 * Chooses the address of a profile's picture and puts the image into an element. An empty address
 * means no picture, and leaves the element empty for the caller to fill.
 */
import type { AuthState } from "../../../core/state/account";
import type { ProfileRecord } from "../../../core/state/profiles";
import { GAME_PROFILE_ICON_BY_ID, normalizedProfileAvatarPreset } from "../game-icons";
import { profileIsDefault } from "../records";

const DEFAULT_PROFILE_AVATAR_SRC = "./assets/icon-orvanta.svg";

/** Returns "" for a profile without a picture. */
export function profileAvatarUrl({ avatarUrls }: AuthState, profile: ProfileRecord): string {
  // An uploaded picture wins over a game icon, and the icon over the default. While the address of
  // an upload isn't known yet, the lookup gives nothing and the next choice is shown.
  const uploaded = profile.avatarPath && avatarUrls.get(profile.avatarPath);
  const icon = GAME_PROFILE_ICON_BY_ID.get(normalizedProfileAvatarPreset(profile.avatarPreset));
  return uploaded || icon?.src || (profileIsDefault(profile) ? DEFAULT_PROFILE_AVATAR_SRC : "");
}

/** Shows the profile's picture. If it is already shown, it isn't loaded again. */
export function renderProfileAvatarContent(
  auth: AuthState,
  element: HTMLElement,
  profile: ProfileRecord,
): void {
  const src = profileAvatarUrl(auth, profile);
  element.dataset.profileId = profile.id;
  // With an empty address this never returns early, so an old picture is removed.
  if (src && element.firstElementChild?.getAttribute("src") === src) return;
  element.replaceChildren(...createAvatarImages(src));
  element.firstElementChild?.classList.toggle(
    "profile-avatar-default-image",
    src === DEFAULT_PROFILE_AVATAR_SRC,
  );
}

/** Returns the picture, or nothing without an address. */
export function createAvatarImages(src: string): HTMLImageElement[] {
  if (!src) return [];
  const image = document.createElement("img");
  image.src = src;
  image.alt = "";
  image.decoding = "async";
  return [image];
}
