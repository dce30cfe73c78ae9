/*
 * Builds the sign-in dialog and keeps what shows the account in step with the shared `auth` state.
 * Opening stores the action that waits for the sign-in, resets the form to the e-mail step and
 * starts the initialization if it isn't ready. Setters change `auth` first and then redraw from
 * it, so the form holds no state apart from the fields' text and the remembered focus. Closing
 * undoes the busy state and hands the focus back to where it was before.
 */
import type { AuthState } from "../../../core/state/account";
import { setText } from "../../../core/texts";
import type { AccountParts } from "../account/parts";
import type { ProfileContext } from "../context";

export interface SignInOptions {
  /** The action after signing in: a new profile, or a copy of one. */
  readonly createProfile?: boolean;
  /**
   * An id is enough to request a copy; `createProfile` needn't be set as well.
   */
  readonly duplicateProfileId?: string;
  /**
   * The manager is closed while the dialog is open. The wish is stored with the pending action, so
   * it is lost if there is none.
   */
  readonly keepManagerOpen?: boolean;
}

export interface SignInDialog {
  openProfileAuth(options?: SignInOptions): void;
  /**
   * Both options default to true. After a successful sign-in, pass false for both, because the
   * action is then carried out.
   */
  closeProfileAuth(options?: { cancelPending?: boolean; restoreFocus?: boolean }): void;
  /** Redraws everything that shows who is signed in. */
  renderProfileAuthState(): void;
  setProfileAuthMessage(message?: string, type?: AuthState["messageType"]): void;
  /**
   * Without an action, the dialog is idle again.
   */
  setProfileAuthBusy(action?: AuthState["busyAction"]): void;
}

const PREPARING = "Preparing secure sign-in…";

export function createSignInDialog(context: ProfileContext, parts: AccountParts): SignInDialog {
  const { state, dom, page, profiles } = context;
  const { auth } = state;
  /** The focused element before the controls were disabled, which drops the focus. */
  let focused: Element | null = null;

  function renderButtons(): void {
    const { user } = auth;
    for (const button of dom.accountTriggers) {
      button.classList.toggle("is-signed-in", user !== null);
      setText(button.querySelector("[data-account-label]"), user ? "Profile" : "Log In");
      const label = `Open profile for ${user?.email || "Orvanta Studio"}`;
      button.ariaLabel = user ? label : "Log in to Orvanta Studio";
    }
  }

  function renderForm(): void {
    const { step, email, busy, busyAction, ready, message, messageType } = auth;
    dom.profileEmailForm.hidden = step !== "email";
    dom.profileOtpForm.hidden = step !== "otp";
    // While the user enters the code, only the button for the next step stands out.
    dom.profileGoogleButton.classList.toggle("is-primary", step !== "otp");
    setText(dom.profileOtpDestination, email);
    setText(dom.profileAuthStatus, message);
    dom.profileAuthStatus.classList.toggle("is-error", messageType === "error");
    dom.profileAuthOtp.ariaInvalid = String(messageType === "error");
    dom.profileAuthStatus.classList.toggle("is-success", messageType === "success");
    const controls = [
      dom.profileGoogleButton,
      dom.profileAuthEmail,
      dom.profileEmailButton,
      dom.profileAuthOtp,
      dom.profileOtpButton,
      dom.profileOtpBackButton,
      dom.profileOtpResendButton,
    ];
    // The button still has its state from the previous drawing, so read it before the loop below
    // overwrites it.
    const wasOff = dom.profileGoogleButton.disabled;
    const isOff = busy || !ready;
    // Only the change from on to off counts. A second drawing while busy would otherwise remember
    // the body, which has the focus by then.
    if (isOff && !wasOff) focused = document.activeElement;
    for (const control of controls) control.disabled = isOff;
    // Disabled controls can't take the focus, so this has to follow the loop.
    if (wasOff && !isOff) returnFocus();
    const labelled = [
      [dom.profileGoogleButton, "google", "Opening Google…", "Continue with Google"],
      [dom.profileEmailButton, "email", "Sending code…", "Email me a code"],
      [dom.profileOtpButton, "otp", "Verifying…", "Verify & continue"],
    ] as const;
    for (const [button, action, running, label] of labelled) {
      setText(button, busyAction === action ? running : label);
    }
  }

  function returnFocus(): void {
    const { profileAuthOverlay, closeProfileAuthButton, profileGoogleButton } = dom;
    const { activeElement } = document;
    if (profileAuthOverlay.hidden) return;
    // The user may have moved to another element of the dialog meanwhile. The close button doesn't
    // count, because opening puts the focus there while the other controls are off.
    if (activeElement !== closeProfileAuthButton && profileAuthOverlay.contains(activeElement)) return;
    // `contains(null)` is false, so the Google button is also the target if nothing was
    // remembered.
    const target = profileAuthOverlay.contains(focused) ? (focused as HTMLElement) : profileGoogleButton;
    target.focus({ preventScroll: true });
  }

  function renderProfileAuthState(): void {
    renderButtons();
    renderForm();
    parts.renderAccountManager();
    page.hub.renderDeviceHub();
  }

  function setProfileAuthMessage(message = "", type: AuthState["messageType"] = ""): void {
    Object.assign(auth, { message, messageType: type });
    renderForm();
    // In a low window, the message may be below the edge.
    if (message) dom.profileAuthStatus.scrollIntoView({ block: "nearest" });
  }

  return {
    renderProfileAuthState,
    setProfileAuthMessage,

    setProfileAuthBusy(action = "") {
      Object.assign(auth, { busy: action !== "", busyAction: action });
      renderForm();
      parts.renderAccountManager();
    },

    openProfileAuth({ createProfile = false, duplicateProfileId = "", keepManagerOpen = false } = {}) {
      const wanted = createProfile || duplicateProfileId !== "";
      // Null also removes an action left from an earlier opening, which would otherwise run after
      // this sign-in.
      parts.storeProfileAuthPendingAction(
        wanted
          ? { action: "create-profile", keepManagerOpen, ...(duplicateProfileId && { duplicateProfileId }) }
          : null,
      );
      parts.showSignedOutNotice(false);
      // Read this before the manager closes and the focus moves into the dialog.
      auth.previousFocus = document.activeElement as HTMLElement | null;
      Object.assign(auth, { step: "email", email: "" });
      dom.profileAuthEmail.value = "";
      dom.profileAuthOtp.value = "";
      profiles.setProfileSelectOpen(false);
      if (keepManagerOpen) profiles.closeProfileManager();
      dom.profileAuthOverlay.hidden = false;
      // While not ready, an existing message stays, such as an error from an earlier attempt. Once
      // ready, it is cleared.
      if (auth.ready || !auth.message) setProfileAuthMessage(auth.ready ? "" : PREPARING);
      renderProfileAuthState();
      if (!auth.ready) void profiles.initializeProfileAuth();
      requestAnimationFrame(() => {
        const first = dom.profileGoogleButton.disabled ? dom.closeProfileAuthButton : dom.profileGoogleButton;
        first.focus({ preventScroll: true });
      });
    },

    closeProfileAuth({ cancelPending = true, restoreFocus = true } = {}) {
      // A dialog that is already closed leaves the pending action alone, even with
      // `cancelPending`.
      if (dom.profileAuthOverlay.hidden) return;
      dom.profileAuthOverlay.hidden = true;
      Object.assign(auth, { busy: false, busyAction: "" });
      if (cancelPending) parts.storeProfileAuthPendingAction(null);
      if (restoreFocus) auth.previousFocus?.focus({ preventScroll: true });
      auth.previousFocus = null;
      // The overlay is hidden by now, so enabling the controls doesn't pull the focus back into
      // it.
      renderForm();
    },
  };
}
