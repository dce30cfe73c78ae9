import { setText } from "../../../core/texts";
import type { ProfileContext } from "../context";

/** Shows that the session has ended without a sign-out, because the device then has other settings. */
export interface SignedOutNotice {
  showSignedOutNotice(shown: boolean, detail?: string): void;
}

export function createSignedOutNotice({ dom }: ProfileContext): SignedOutNotice {
  const { signedOutNotice: notice } = dom;
  return {
    showSignedOutNotice(shown, detail = "Sign in to get your profiles back.") {
      setText(dom.signedOutNoticeDetail, detail);
      notice.hidden = !shown;
      requestAnimationFrame(() => notice.classList.toggle("is-visible", !notice.hidden));
    },
  };
}
