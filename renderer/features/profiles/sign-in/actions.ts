/*
 * Signs the user in with a code sent by e-mail or through Google. The e-mail way takes two calls:
 * sending the code stores the address and moves the dialog to the next step, and verifying uses
 * that stored address. The Google way ends by handing over to a browser, so its success only means
 * that the user can continue there. Requests of both ways go through one runner, which turns
 * thrown errors into a message and false.
 */
import type { AccountParts } from "../account/parts";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";

/** The two ways to sign in. They return true if the user is signed in or can continue elsewhere. */
export interface SignInActions {
  sendProfileEmailOtp(): Promise<boolean>;
  verifyProfileEmailOtp(): Promise<boolean>;
  continueProfileAuthWithGoogle(): Promise<boolean>;
}

export const CODE_DIGITS = 6;

export function createSignInActions(context: ProfileContext, parts: AccountParts): SignInActions {
  const { state, dom } = context;
  const { auth } = state;

  // Waits for the next frame, because an element that is still hidden can't take the focus.
  const focus = (element: HTMLElement) => requestAnimationFrame(() => element.focus({ preventScroll: true }));

  // Returns false, so that a caller can show the message and end with one statement.
  function refuse(message: string, input: HTMLElement): false {
    parts.setProfileAuthMessage(message, "error");
    focus(input);
    return false;
  }

  /** Runs one action at a time, and shows its errors in the dialog. */
  async function run(
    action: "google" | "email" | "otp",
    task: (client: NonNullable<typeof auth.client>) => Promise<unknown>,
  ): Promise<boolean> {
    const { client } = auth;
    // Nothing is awaited between this check and marking the dialog as busy, so a quick second
    // click can't start another action.
    if (!client || auth.busy) return false;
    parts.setProfileAuthBusy(action);
    parts.setProfileAuthMessage();
    try {
      await task(client);
      return true;
    } catch (error) {
      parts.setProfileAuthMessage(accountErrorMessage(error), "error");
      return false;
    } finally {
      // A browser is leaving the page for Google.
      const leaves = action === "google" && !auth.messageType && !window.ovDesktop?.openExternalAuth;
      const end = () => parts.setProfileAuthBusy();
      // If the user returns without signing in, the page is as they left it.
      if (leaves) addEventListener("pageshow", end, { once: true });
      else end();
    }
  }

  const redirectUrl = () => window.ovDesktop?.authRedirectUrl || `${location.origin}/`;

  return {
    async sendProfileEmailOtp() {
      // The runner checks this too, but only after the input. Without this line, a click during
      // another action could replace its message and move the focus.
      if (!auth.client || auth.busy) return false;
      const input = dom.profileAuthEmail;
      const email = (input.value || auth.email).trim().toLowerCase();
      if (!email || !input.checkValidity()) return refuse("Enter a valid email address.", input);
      const sent = await run("email", async (client) => {
        const options = {
          shouldCreateUser: true,
          ...(!window.ovDesktop?.getPublicAuthConfig && { emailRedirectTo: redirectUrl() }),
        };
        const { error } = await client.auth.signInWithOtp({ email, options });
        // The client returns its errors instead of throwing them. Throwing makes the runner show
        // the error and return false, so the dialog stays at the e-mail step.
        if (error) throw error;
      });
      if (!sent) return false;
      // The address is stored only once the code was sent. The code is later verified for this
      // address, even if the field has changed since.
      Object.assign(auth, { email, step: "otp" });
      dom.profileAuthOtp.value = "";
      parts.setProfileAuthMessage("Enter the 6-digit code from your email.", "success");
      focus(dom.profileAuthOtp);
      return true;
    },

    async verifyProfileEmailOtp() {
      if (!auth.client || auth.busy) return false;
      // Accepts codes pasted with spaces or dashes: "123 456" becomes "123456". Digits after the
      // sixth are dropped.
      const token = dom.profileAuthOtp.value.replace(/\D/g, "").slice(0, CODE_DIGITS);
      if (token.length < CODE_DIGITS) {
        return refuse("Enter the complete 6-digit code.", dom.profileAuthOtp);
      }
      return run("otp", async (client) => {
        const { data, error } = await client.auth.verifyOtp({ email: auth.email, token, type: "email" });
        if (error) throw error;
        parts.setProfileAuthMessage("Signed in. Syncing your profiles…", "success");
        await parts.handleProfileAuthSession(data.session);
      });
    },

    continueProfileAuthWithGoogle: () =>
      run("google", async (client) => {
        // Store the action again before the browser leaves the page.
        parts.storeProfileAuthPendingAction(parts.profileAuthPendingAction());
        const openExternalAuth = window.ovDesktop?.openExternalAuth;
        const { data, error } = await client.auth.signInWithOAuth({
          provider: "google",
          options: {
            redirectTo: redirectUrl(),
            queryParams: { prompt: "select_account" },
            skipBrowserRedirect: Boolean(openExternalAuth),
          },
        });
        if (error) throw error;
        // In a browser, the client has already begun to leave the page. The desktop app skips that
        // redirect and has to open the address itself.
        if (!openExternalAuth) return;
        if (!data.url) throw new Error("Google sign-in did not return a secure authorization URL.");
        await openExternalAuth(data.url);
        const message = "Finish signing in with Google in your browser, then return to OV HE Studio.";
        parts.setProfileAuthMessage(message, "success");
      }),
  };
}
