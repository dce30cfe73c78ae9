/*
 * Leads the user through two dialogs, asks a server function to delete the account and then ends
 * the session here. `requestDeleteProfileAccount` is the entrance to both stages: without `final`
 * it asks and opens the second dialog, with `final` it sends the request. While the user types,
 * `syncDeleteAccountConfirmation` keeps the last button in step with the input. The busy state in
 * `auth` is shared with the other account actions, so none of these stages begins while one of
 * them runs.
 */
import { setText } from "../../../core/texts";
import { accountErrorMessage } from "../account-error";
import { showProfileActionConfirmation } from "../confirmation";
import type { ProfileContext } from "../context";
import type { AccountParts } from "./parts";

/** Deletes an account. The user has to confirm twice, the second time by typing a word. */
export interface AccountDeletion {
  /** Asks the user to confirm. With `final`, deletes the account, because the user has typed the word. */
  requestDeleteProfileAccount(options?: { final?: boolean }): Promise<boolean>;
  /**
   * Enables the last button if the word matches and nothing is busy. Pass `clearStatus: false` to
   * keep an error message on the screen.
   */
  syncDeleteAccountConfirmation(options?: { clearStatus?: boolean }): void;
  /**
   * Does nothing while a deletion is running, so its progress and its result stay visible.
   */
  closeDeleteAccountFinalConfirmation(): void;
}

/**
 * Compared exactly, so "delete" or "DELETE " with a space leaves the button disabled. The server
 * function gets the same word as its confirmation.
 */
const WORD = "DELETE";

/**
 * Returns the server's reason, which is only in its answer. The client just reports that the server refused.
 */
async function reasonOf(error: { context?: unknown }): Promise<unknown> {
  // An answer that isn't JSON gives null here, and the caller then gets the original error.
  const answer = error.context instanceof Response ? await error.context.json().catch(() => null) : null;
  return answer?.message ? answer : error;
}

export function createAccountDeletion(context: ProfileContext, parts: AccountParts): AccountDeletion {
  const { state, dom, page } = context;
  const { auth } = state;
  const { deleteAccountConfirmationInput: input, confirmDeleteAccountButton: button } = dom;
  const isDeleting = () => auth.busyAction === "delete-account";

  function syncDeleteAccountConfirmation({ clearStatus = true } = {}): void {
    button.disabled = input.value !== WORD || auth.busy;
    if (clearStatus) setText(dom.deleteAccountStatus, "");
  }

  function closeDeleteAccountFinalConfirmation(): void {
    if (isDeleting()) return;
    dom.deleteAccountFinalOverlay.hidden = true;
    input.value = "";
    syncDeleteAccountConfirmation();
    dom.deleteAccountButton.focus({ preventScroll: true });
  }

  async function askTwice(): Promise<boolean> {
    const { deleteAccountOverlay, cancelDeleteAccountButton, continueDeleteAccountButton } = dom;
    const confirmed = await showProfileActionConfirmation(
      deleteAccountOverlay,
      cancelDeleteAccountButton,
      continueDeleteAccountButton,
    );
    // The user may have been signed out while the first dialog was open.
    if (!confirmed || !auth.user) return false;
    // A word left from an earlier attempt must not count. Clearing the input from code fires no
    // `input` event, so the button has to be updated by hand.
    input.value = "";
    syncDeleteAccountConfirmation();
    dom.deleteAccountFinalOverlay.hidden = false;
    requestAnimationFrame(() => input.focus({ preventScroll: true }));
    return true;
  }

  async function deleteAccount(): Promise<boolean> {
    const { client, user } = auth;
    // Checks the word again, so that the request doesn't depend on the state of the button alone.
    if (!client || !user || input.value !== WORD) return false;
    parts.setProfileAuthBusy("delete-account");
    button.disabled = true;
    setText(button, "Deleting…");
    setText(dom.deleteAccountStatus, "Deleting avatars and account data…");
    dom.deleteAccountStatus.classList.remove("is-error");
    try {
      const { error } = await client.functions.invoke("delete-account", { body: { confirmation: WORD } });
      // The client returns a refusal instead of throwing it. Throwing it here sends it down the
      // same path as a network failure.
      if (error) throw await reasonOf(error);
    } catch (error) {
      const message = accountErrorMessage(error);
      page.core.log("Account deletion failed", message);
      setText(dom.deleteAccountStatus, `Account deletion failed: ${message}`);
      dom.deleteAccountStatus.classList.add("is-error");
      input.focus({ preventScroll: true });
      return false;
    } finally {
      // The busy state has to end first, because `syncDeleteAccountConfirmation` keeps the button
      // disabled as long as `auth.busy` is set.
      parts.setProfileAuthBusy();
      setText(button, "Delete permanently");
      syncDeleteAccountConfirmation({ clearStatus: false });
    }
    // Works only after the `finally` block, since closing is refused during a deletion. It focuses
    // the delete button, and closing the account's dialog next moves the focus back to where it
    // was before that dialog opened.
    closeDeleteAccountFinalConfirmation();
    parts.closeAccountManager();
    await parts.endAccountSession("deleted");
    page.core.log("Account deleted", "All cloud profiles, devices, preferences and avatars were removed.");
    return true;
  }

  return {
    syncDeleteAccountConfirmation,
    closeDeleteAccountFinalConfirmation,

    async requestDeleteProfileAccount({ final = false } = {}) {
      if (!auth.user || auth.busy) return false;
      return final ? deleteAccount() : askTwice();
    },
  };
}
