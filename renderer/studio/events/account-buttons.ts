import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

export function bindAccountButtons(studio: Studio): void {
  const { state, dom, page } = studio;

  const open = (button: HTMLElement) => {
    const { profiles } = page;
    if (state.auth.user) profiles?.openAccountManager();
    // The gate may show the sign-in form itself, but its own button always opens the dialog.
    else if (button.id === "landingLoginButton" || !profiles?.focusGateAuthPanel()) {
      profiles?.openProfileAuth({ createProfile: false });
    }
  };
  bindAll(
    studio,
    dom.accountTriggers.map((button) => [button, "click", () => open(button)]),
  );
}
