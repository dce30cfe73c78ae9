import { bindAll } from "../../core/bind";
import type { ProfileContext } from "./context";

/** Binds the account's buttons, profile files and the storage notice. Dialogs are bound when they load. */
export function bindProfileControls(context: ProfileContext): void {
  const { state, dom, profiles } = context;

  const openAccount = (button: HTMLElement) => {
    if (state.auth.user) profiles.openAccountManager();
    // The gate may show the sign-in form itself, but its own button always opens the dialog.
    else if (button.id === "landingLoginButton" || !profiles.focusGateAuthPanel()) profiles.openProfileAuth();
  };
  const importFile = async () => {
    const [file] = dom.importProfileInput.files ?? [];
    if (file) await profiles.importProfile(file);
    // Reset the field so that the same file can be chosen again.
    dom.importProfileInput.value = "";
  };

  bindAll(context, [
    ...dom.accountTriggers.map((button) => [button, "click", () => openAccount(button)] as const),
    [dom.profileStorageNoticeCloseButton, "click", () => profiles.dismissProfileStorageNotice()],
    [dom.exportProfileButton, "click", () => profiles.exportProfile()],
    [dom.importProfileInput, "change", importFile],
  ]);
}
