import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";

/** Lets Escape close the last question before an account is deleted. */
export function bindAccount(studio: Studio): void {
  const { dom, page } = studio;

  const escapeDeletion = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || dom.deleteAccountFinalOverlay.hidden) return;
    // Keep the account's dialog open underneath.
    event.stopImmediatePropagation();
    page.profiles?.closeDeleteAccountFinalConfirmation();
  };
  bindAll(studio, [[document, "keydown", escapeDeletion]]);
}
