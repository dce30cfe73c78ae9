import { bindAll, onBackdrop } from "../core/bind";
import type { Studio } from "../core/page";

const CODE_DIGITS = 6;

/** Binds the sign-in form, the account's dialog and the deletion of an account. */
export function bindAccount(studio: Studio): void {
  const { state, dom, page } = studio;
  const { profiles } = page;
  if (!profiles) return;

  const submit = (task: () => unknown) => (event: SubmitEvent) => {
    event.preventDefault();
    return task();
  };
  const keepDigits = () => {
    const { value } = dom.profileAuthOtp;
    dom.profileAuthOtp.value = value.replace(/\D/g, "").slice(0, CODE_DIGITS);
  };
  const backToEmail = () => {
    state.auth.step = "email";
    profiles.setProfileAuthMessage("");
    requestAnimationFrame(() => dom.profileAuthEmail.focus({ preventScroll: true }));
  };
  const closeFinalConfirmation = () => profiles.closeDeleteAccountFinalConfirmation();
  const escapeDeletion = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || dom.deleteAccountFinalOverlay.hidden) return;
    // Keep the account's dialog open underneath.
    event.stopImmediatePropagation();
    closeFinalConfirmation();
  };

  bindAll(studio, [
    [dom.profileGoogleButton, "click", () => profiles.continueProfileAuthWithGoogle()],
    [dom.profileEmailForm, "submit", submit(() => profiles.sendProfileEmailOtp())],
    [dom.profileOtpForm, "submit", submit(() => profiles.verifyProfileEmailOtp())],
    [dom.profileAuthOtp, "input", keepDigits],
    [dom.profileOtpBackButton, "click", backToEmail],
    [dom.profileOtpResendButton, "click", () => profiles.sendProfileEmailOtp()],
    [dom.closeProfileAuthButton, "click", () => profiles.closeProfileAuth()],
    onBackdrop(dom.profileAuthOverlay, () => profiles.closeProfileAuth()),

    [dom.signedOutNoticeButton, "click", () => profiles.openProfileAuth({ createProfile: false })],
    [dom.signedOutNoticeCloseButton, "click", () => profiles.dismissSignedOutNotice()],

    [dom.accountManagerAvatar, "click", () => profiles.requestAccountAvatarUpload()],
    [dom.accountEmailToggle, "click", () => profiles.toggleAccountEmailVisibility()],
    [dom.accountSignOutButton, "click", () => profiles.signOutProfileAccount()],
    [dom.closeAccountManagerButton, "click", () => profiles.closeAccountManager()],
    onBackdrop(dom.accountManagerOverlay, () => profiles.closeAccountManager()),

    [dom.deleteAccountButton, "click", () => profiles.requestDeleteProfileAccount()],
    [dom.deleteAccountConfirmationInput, "input", () => profiles.syncDeleteAccountConfirmation()],
    [dom.confirmDeleteAccountButton, "click", () => profiles.requestDeleteProfileAccount({ final: true })],
    [dom.cancelDeleteAccountFinalButton, "click", closeFinalConfirmation],
    onBackdrop(dom.deleteAccountFinalOverlay, closeFinalConfirmation),
    [document, "keydown", escapeDeletion],
  ]);
}
