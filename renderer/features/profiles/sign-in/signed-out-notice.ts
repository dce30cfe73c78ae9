import type { ProfileContext } from "../context";

/** Tells of a sign-in that ended by itself: the device has other settings then. */
export interface SignedOutNotice {
  showSignedOutNotice(shown: boolean): void;
}

export function createSignedOutNotice({ dom }: ProfileContext): SignedOutNotice {
  const { signedOutNotice: notice } = dom;
  return {
    showSignedOutNotice(shown) {
      notice.hidden = !shown;
      requestAnimationFrame(() => notice.classList.toggle("is-visible", !notice.hidden));
    },
  };
}
