/*
 * Hands one table of elements, events and handlers to `bindAll`. Most handlers just pass the event
 * on to a function of `parts` or `profiles`. Cleaning the typed code and going back to the e-mail
 * step are done here, on the form's fields and the shared `state.auth`. The handlers look up their
 * function in `parts` when the event arrives, not when they are bound.
 */
import { bindAll, onBackdrop } from "../../../core/bind";
import type { ProfileContext } from "../context";
import { CODE_DIGITS } from "../sign-in/actions";
import type { AccountParts } from "./parts";

/** Binds the sign-in form, the account's dialog and the deletion of an account. */
export function bindAccountControls(context: ProfileContext, parts: AccountParts): void {
  const { state, dom, profiles } = context;

  // Without `preventDefault` the browser would submit the form itself and leave the page before
  // the task is done.
  const submit = (task: () => unknown) => (event: SubmitEvent) => {
    event.preventDefault();
    return task();
  };
  const keepDigits = () => {
    const { value } = dom.profileAuthOtp;
    // Pasted text such as "12 3-4" becomes "1234" before it is cut to the allowed length. Setting
    // the value from code fires no `input` event, so this handler doesn't call itself.
    dom.profileAuthOtp.value = value.replace(/\D/g, "").slice(0, CODE_DIGITS);
  };
  const backToEmail = () => {
    state.auth.step = "email";
    parts.setProfileAuthMessage();
    // A field that is still hidden can't take the focus, so this waits for the next frame, after
    // the step has changed.
    requestAnimationFrame(() => dom.profileAuthEmail.focus({ preventScroll: true }));
  };
  const closeFinalConfirmation = () => parts.closeDeleteAccountFinalConfirmation();

  bindAll(context, [
    [dom.profileGoogleButton, "click", () => parts.continueProfileAuthWithGoogle()],
    [dom.profileEmailForm, "submit", submit(() => parts.sendProfileEmailOtp())],
    [dom.profileOtpForm, "submit", submit(() => parts.verifyProfileEmailOtp())],
    [dom.profileAuthOtp, "input", keepDigits],
    [dom.profileOtpBackButton, "click", backToEmail],
    [dom.profileOtpResendButton, "click", () => parts.sendProfileEmailOtp()],
    [dom.closeProfileAuthButton, "click", () => parts.closeProfileAuth()],
    onBackdrop(dom.profileAuthOverlay, () => parts.closeProfileAuth()),

    [dom.signedOutNoticeButton, "click", () => parts.openProfileAuth()],
    [dom.signedOutNoticeCloseButton, "click", () => parts.showSignedOutNotice(false)],

    [dom.accountManagerAvatar, "click", () => profiles.requestAccountAvatarUpload()],
    [dom.accountEmailToggle, "click", () => parts.toggleAccountEmailVisibility()],
    [dom.accountSignOutButton, "click", () => parts.signOutProfileAccount()],
    [dom.closeAccountManagerButton, "click", () => parts.closeAccountManager()],
    onBackdrop(dom.accountManagerOverlay, () => parts.closeAccountManager()),

    [dom.deleteAccountButton, "click", () => parts.requestDeleteProfileAccount()],
    [dom.deleteAccountConfirmationInput, "input", () => parts.syncDeleteAccountConfirmation()],
    [dom.confirmDeleteAccountButton, "click", () => parts.requestDeleteProfileAccount({ final: true })],
    [dom.cancelDeleteAccountFinalButton, "click", closeFinalConfirmation],
    onBackdrop(dom.deleteAccountFinalOverlay, closeFinalConfirmation),
  ]);
}
