/*
 * Draws the device library and opens its page. A redraw gathers facts about each card from the
 * connection, the account and discovery, lets cardView turn them into texts and flags, writes
 * these to the button and then has the placement move the cards. The connection, the category and
 * the card being opened live in the studio state, while the placement remembers where cards
 * belong. openDeviceHub waits out a running page switch and checks access before it touches the
 * address, the cards or the page.
 */
import { $ } from "../../core/dom";
import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { DeviceLibraryState } from "../../core/state/device-library";
import { setText } from "../../core/texts";
import {
  accountPeripheralTypeForFamily,
  familyForModel,
  keyboardModelsShareHardware,
  PERIPHERAL_KEYBOARD,
  sameCatalogModel,
} from "../../registry";
import { DEVICES_ROUTE } from "../navigation/routes";
import { accountHasPeripheral } from "./account-devices";
import { createCardPlacement } from "./card-placement";
import { type CardFacts, type CardView, cardView } from "./card-view";
import { cardDevice, type DeviceCard, deviceCardDisplayName, deviceCards } from "./device-cards";

export interface OpenHubOptions {
  /**
   * "push" and "replace" write the library's route, and "none" leaves the address alone. Only
   * "push" opens the page again when the list is already on screen.
   */
  historyMode?: "push" | "replace" | "none";
  /**
   * If false, a refusal shows the gate without asking the user to sign in.
   */
  promptAuth?: boolean;
}

/** The device library, with a card for each finish of each product. */
export interface DeviceHub {
  /** Redraws the cards. Call it after anything that can change one. */
  renderDeviceHub(): void;
  /** Opens the device library. Returns false if it may not be shown; the page then shows the gate. */
  openDeviceHub(category?: DeviceLibraryState["category"], options?: OpenHubOptions): Promise<boolean>;
  deviceHubIsAccessible(): boolean;
  /** Returns the cards of devices that are connecting without a click. */
  connectingDeviceCards(): HTMLElement[];
  /**
   * Ignores the finish, so it is also true for the other finishes of the connected model.
   */
  connectedKeyboardModelMatches(family: string, modelKey: string): boolean;
  /**
   * An empty or omitted skin matches any finish.
   */
  connectedKeyboardMatches(family: string, modelKey: string, skin?: string): boolean;
  /**
   * Takes the name from the first current card, or the layout's name if no card is current or the
   * card has no name.
   */
  connectedDeviceDisplayName(): string;
}

const CATEGORIES: readonly string[] = ["keyboards", "mouse", "headsets"];

/** Returns true if the list is on screen and nothing is about to replace it. */
export function deviceListIsOpen({ deviceLibrary }: Pick<StudioState, "deviceLibrary">): boolean {
  const { family, view, switching } = deviceLibrary;
  const { classList } = document.body;
  return family === "library" && view === "hub" && !switching && classList.contains("is-studio-open");
}

export function setDeviceCategory(
  { deviceLibrary }: Pick<StudioState, "deviceLibrary">,
  category: string,
): void {
  // An unknown value, such as the "" of a button without a category, becomes "keyboards".
  deviceLibrary.category = (
    CATEGORIES.includes(category) ? category : "keyboards"
  ) as DeviceLibraryState["category"];
  for (const card of deviceCards()) card.hidden = false;
}

/** Returns true if the card shows a connected device in its finish. */
export function deviceCardIsCurrent({ page }: Pick<Studio, "page">, card: HTMLElement): boolean {
  const { family, modelKey, skin } = cardDevice(card);
  // The headset and mouse parts of the page can be absent. Their cards then don't count as
  // current.
  if (family === "headset") return page.headset?.matchesCard(modelKey, skin) ?? false;
  if (family === "tormak-mouse") return page.mouse?.matchesCard(modelKey, skin) ?? false;
  return (
    accountPeripheralTypeForFamily(family) === PERIPHERAL_KEYBOARD &&
    page.hub.connectedKeyboardMatches(family, modelKey, skin)
  );
}

/** Handles the gate's Connect button. */
export async function connectFromLanding({ page }: Pick<Studio, "page">): Promise<boolean> {
  // Without access there is no list to show, so the button goes straight to connecting a device.
  if (!page.hub.deviceHubIsAccessible()) return page.connection.connectDevice(false);
  // openDeviceHub checks access again after a possible wait, so it can still refuse here. The user
  // asked to connect, so that refusal doesn't bring up the sign-in.
  return page.hub.openDeviceHub(undefined, { promptAuth: false });
}

export function createDeviceHub(studio: Studio): DeviceHub {
  const { state, page } = studio;
  // Created once, because it holds the home of each card. A new one made during a redraw would
  // find moved cards in the connected grid and know no home for them.
  const placement = createCardPlacement(studio);

  // Tests the connection first, because layoutName keeps a model even while no keyboard is
  // connected.
  function connectedKeyboardModelMatches(family: string, modelKey: string): boolean {
    return (
      state.connected &&
      family === familyForModel(state.layoutName) &&
      sameCatalogModel(modelKey, state.layoutName)
    );
  }

  function connectedKeyboardMatches(family: string, modelKey: string, skin = ""): boolean {
    return connectedKeyboardModelMatches(family, modelKey) && (!skin || skin === state.riloSkin);
  }

  function connectedDeviceDisplayName(): string {
    const card = deviceCards().find((candidate) => deviceCardIsCurrent(studio, candidate));
    return (card && deviceCardDisplayName(card)) || page.identity.layoutDisplayName();
  }

  function connectingDeviceCards(): DeviceCard[] {
    const { keyboardSearching, keyboardEntry, peripheralEntries } = page.discovery.deviceDiscovery;
    // Once a keyboard is connected, its card is marked as current instead, so the entry from the
    // search no longer counts. Entries of mice and headsets don't depend on this.
    const keyboard = keyboardSearching && !state.connected ? keyboardEntry : null;
    // A null entry matches no card and adds nothing. If no card has the entry's skin, the first
    // card of the model is used, so an entry yields one card at most.
    return [keyboard, ...peripheralEntries].flatMap((entry) => {
      const cards = deviceCards().filter((card) => {
        const { family, modelKey } = cardDevice(card);
        return family === entry?.family && modelKey === entry.modelKey;
      });
      return cards.find((card) => cardDevice(card).skin === entry?.skin) ?? cards[0] ?? [];
    });
  }

  // Joins what is particular to a card with the shared facts. A card is current or connecting, not
  // both, and counts as in the account only while a user is signed in, even if records are loaded.
  // Without a connection keyboard is null, so cardView has nothing to switch from.
  function cardFacts(card: DeviceCard, shared: SharedFacts): CardFacts {
    const { family, modelKey } = cardDevice(card);
    const type = accountPeripheralTypeForFamily(family);
    const current = deviceCardIsCurrent(studio, card);
    return {
      family,
      name: deviceCardDisplayName(card),
      upcoming: card.classList.contains("is-upcoming"),
      current,
      connecting: !current && shared.connecting.includes(card),
      signedIn: shared.signedIn,
      inAccount: shared.signedIn && accountHasPeripheral(state.deviceLibrary.records, type, modelKey),
      keyboard: state.connected
        ? {
            name: shared.keyboardName,
            sameModel: connectedKeyboardModelMatches(family, modelKey),
            sameHardware: keyboardModelsShareHardware(modelKey, state.layoutName),
            blocked: shared.blocked,
          }
        : null,
      previewMode: shared.previewMode,
    };
  }

  function renderDeviceHub(): void {
    // Gathered before the first card changes, so that all cards are drawn from the same facts.
    const shared: SharedFacts = {
      connecting: connectingDeviceCards(),
      signedIn: Boolean(state.auth.user),
      keyboardName: state.connected ? connectedDeviceDisplayName() : "",
      blocked: page.connection.keyboardSwitchBlockedReason(),
      previewMode: page.modes.rProPreviewEnabled(),
    };
    for (const card of deviceCards()) showCard(card, cardView(cardFacts(card, shared)));
    placement.placeDeviceCards();
    // Also replaces an unknown stored category and unhides the cards.
    setDeviceCategory(state, state.deviceLibrary.category);
  }

  // A signed-in user is enough, and so is any connected device. For window.ovDesktop only the
  // presence of the method counts; it isn't called.
  function deviceHubIsAccessible(): boolean {
    return (
      Boolean(state.auth.user || window.ovDesktop?.getPublicAuthConfig) ||
      page.connection.anyStudioDeviceConnected()
    );
  }

  async function openDeviceHub(
    category = state.deviceLibrary.category,
    { historyMode = "push", promptAuth = true }: OpenHubOptions = {},
  ): Promise<boolean> {
    // Loops because another switch may have begun by the time the first one settles. Access is
    // checked afterwards, since a device can come or go during the wait.
    while (state.deviceLibrary.switching) await page.navigation.familySwitchSettled();
    if (!deviceHubIsAccessible()) {
      page.navigation.showLandingRoute("Sign in to view your devices");
      if (promptAuth) page.profiles?.openProfileAuth({ createProfile: false });
      return false;
    }
    if (historyMode !== "none") {
      page.navigation.writeAppRoute(DEVICES_ROUTE, { replace: historyMode === "replace" });
    }
    setDeviceCategory(state, category);
    renderDeviceHub();
    if (historyMode !== "push" && deviceListIsOpen(state)) return true;
    // The page that was left may still be reading its device. Let the user open it again.
    state.deviceLibrary.opening = null;
    await page.navigation.openDevicePage({ family: "library", view: "hub", message: "Your devices" });
    return true;
  }

  return {
    renderDeviceHub,
    openDeviceHub,
    deviceHubIsAccessible,
    connectingDeviceCards,
    connectedKeyboardModelMatches,
    connectedKeyboardMatches,
    connectedDeviceDisplayName,
  };
}

/** Facts that are the same for every card. */
interface SharedFacts {
  connecting: readonly DeviceCard[];
  signedIn: boolean;
  /**
   * Empty while no keyboard is connected.
   */
  keyboardName: string;
  blocked: string;
  previewMode: boolean;
}

/**
 * Properties of the button are written only if they differ, so a redraw without news leaves those
 * attributes alone.
 */
function showCard(card: DeviceCard, view: CardView): void {
  card.classList.toggle("is-current", view.current);
  card.classList.toggle("is-connecting", view.connecting);
  card.classList.toggle("is-account-device", view.inAccount);
  card.classList.toggle("is-unavailable", view.unavailable);
  // The browser doesn't report clicks on a disabled button.
  const disabled = view.disabled && !view.refusal;
  if (card.disabled !== disabled) card.disabled = disabled;
  // Follows the view and not the button: a card with a refusal has disabled false but
  // aria-disabled "true", so it is announced as disabled and can still explain itself when
  // clicked.
  const ariaDisabled = String(view.disabled);
  if (card.ariaDisabled !== ariaDisabled) card.ariaDisabled = ariaDisabled;
  if (card.title !== view.title) card.title = view.title;
  // The status is null for announced products, whose text from the page has to stay.
  if (view.status !== null) setText($("[data-device-state]", card), view.status);
}
