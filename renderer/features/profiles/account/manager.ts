/*
 * Fills the account's dialog from the current state, and opens and closes it. Rendering returns at
 * once while the dialog is hidden, so it can be called after a change without checking, and
 * opening has to show the overlay before it renders. The rows come from `accountDeviceEntries`,
 * with pictures copied from the device library's cards on the page. Signing out uses the same busy
 * state as the deletion, so the two can't overlap.
 */
import { setText } from "../../../core/texts";
import type { ProfileContext } from "../context";
import { type AccountDevice, accountDeviceEntries } from "./device-entries";
import type { AccountParts } from "./parts";

/** The account's dialog, with the user, the account's devices, and the button to sign out. */
export interface AccountManager {
  /**
   * Does nothing if nobody is signed in.
   */
  openAccountManager(): void;
  /**
   * Gives the focus back to the element that had it before the dialog opened.
   */
  closeAccountManager(): void;
  renderAccountManager(): void;
  toggleAccountEmailVisibility(): void;
  /** Hides the e-mail address again after another user has signed in. */
  showAccountEmail(): void;
  /**
   * Returns false if nobody is signed in or another account action is running.
   */
  signOutProfileAccount(): Promise<boolean>;
}

/**
 * Has a fixed length, so it doesn't show how long the address is.
 */
const HIDDEN_EMAIL = "••••••••••••";

export function createAccountManager(context: ProfileContext, parts: AccountParts): AccountManager {
  const { state, dom, page, profiles } = context;
  const { auth } = state;
  // Kept outside the dialog's rendering, so the choice survives closing and reopening it.
  let emailIsVisible = true;
  let previousFocus: Element | null = null;

  function renderEmail(): void {
    setText(dom.accountManagerEmail, emailIsVisible ? auth.user?.email || "—" : HIDDEN_EMAIL);
    dom.accountManagerEmail.title = emailIsVisible ? "" : "Email hidden";
    const toggle = dom.accountEmailToggle;
    toggle.ariaLabel = toggle.title = emailIsVisible ? "Hide email" : "Show email";
    // Pressed means that the address is hidden.
    toggle.ariaPressed = String(!emailIsVisible);
  }

  function devices(): AccountDevice[] {
    const connected = state.connected
      ? { modelKey: state.layoutName, name: page.hub.connectedDeviceDisplayName() }
      : null;
    return accountDeviceEntries(state.deviceLibrary.records, connected);
  }

  function deviceRow(device: AccountDevice): HTMLLIElement {
    const row = document.createElement("li");
    const picture = cardPicture(device);
    if (picture) row.append(picture);
    const name = document.createElement("strong");
    name.textContent = device.name;
    const count = document.createElement("span");
    // Counts by the device's own model key, not by the catalog model whose picture it shows.
    const own = profiles.profilesForLayout(device.modelKey).length;
    count.textContent = `${own} active ${own === 1 ? "profile" : "profiles"}`;
    row.append(name, count);
    return row;
  }

  function renderAccountManager(): void {
    if (dom.accountManagerOverlay.hidden) return;
    setText(dom.accountManagerName, profiles.profileAccountName());
    renderEmail();
    profiles.renderAccountAvatars();
    const rows = devices().map(deviceRow);
    const none = document.createElement("li");
    none.textContent = "No devices on this account yet.";
    // Replaces the former rows, so rendering again doesn't add them twice.
    dom.accountManagerDevices.replaceChildren(...(rows.length > 0 ? rows : [none]));
    for (const button of [dom.accountSignOutButton, dom.deleteAccountButton]) {
      button.disabled = !auth.user || auth.busy;
    }
  }

  function closeAccountManager(): void {
    // A second call must not move the focus again.
    if (dom.accountManagerOverlay.hidden) return;
    dom.accountManagerOverlay.hidden = true;
    (previousFocus as HTMLElement | null)?.focus({ preventScroll: true });
  }

  return {
    closeAccountManager,
    renderAccountManager,

    openAccountManager() {
      if (!auth.user) return;
      // Has to be read before the dialog takes the focus, or closing couldn't give it back.
      previousFocus = document.activeElement;
      setText(dom.accountManagerStatus, "");
      dom.accountManagerOverlay.hidden = false;
      renderAccountManager();
      profiles.closeProfileManager();
      profiles.setProfileSelectOpen(false);
      requestAnimationFrame(() => dom.closeAccountManagerButton.focus({ preventScroll: true }));
    },

    toggleAccountEmailVisibility() {
      emailIsVisible = !emailIsVisible;
      renderEmail();
    },

    showAccountEmail() {
      // Changes the flag alone. The address appears when the dialog is rendered next.
      emailIsVisible = true;
    },

    async signOutProfileAccount() {
      const { client, user } = auth;
      if (!client || !user || auth.busy) return false;
      parts.setProfileAuthBusy("signout");
      try {
        // The last edits need the session, so they are sent before it ends. If this throws, the
        // user stays signed in, the busy state is lifted and the caller gets the error.
        await parts.syncLastEdits();
        await parts.endAccountSession("log out");
        return true;
      } finally {
        parts.setProfileAuthBusy();
      }
    },
  };
}

/** Returns the device's picture from the device library. */
function cardPicture({ catalogModelKey, name, skin }: AccountDevice): HTMLImageElement | null {
  const cards = [
    ...document.querySelectorAll<HTMLElement>(`[data-device-model="${CSS.escape(catalogModelKey)}"]`),
  ].filter((card) => card.querySelector("img"));
  // Prefers the card with the same finish, then one with the same name, then the first card of the
  // model that has a picture.
  const card =
    cards.find(({ dataset }) => dataset.deviceSkin === skin) ??
    cards.find((each) => each.querySelector("strong")?.textContent?.trim() === name) ??
    cards[0];
  const source = card?.querySelector("img");
  if (!source) return null;
  // Makes a new element, because appending the card's own image would take it out of the library.
  const picture = document.createElement("img");
  Object.assign(picture, { src: source.src, alt: "", loading: "lazy", decoding: "async" });
  picture.ariaHidden = "true";
  return picture;
}
