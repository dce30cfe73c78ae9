/*
 * Decides where each device card sits after a redraw. Cards marked is-current or is-connecting go
 * to the grid at the top; the others return to the grid recorded as their home and are sorted by
 * rank there. The marks must be set before placeDeviceCards runs, because it reads them from the
 * class lists. Returning cards are appended at the end of their grid, so the sort has to follow
 * the move.
 */
import type { Studio } from "../../core/page";
import type { AccountPeripheral } from "../../core/state/device-library";
import { setText } from "../../core/texts";
import { accountPeripheralTypeForFamily } from "../../registry";
import { DEVICE_DISCOVERY_MESSAGE } from "../discovery/discovery";
import { accountPeripheralRecord } from "./account-devices";
import { cardDevice, type DeviceCard, deviceCardDisplayName, deviceCards } from "./device-cards";

/**
 * Moves the cards of connected devices to the top of the library, and sorts the others in their own grids.
 */
export function createCardPlacement({ state, dom, page }: Studio) {
  // Keyed by the card element, which stays the same through each move. An entry is written once
  // and not replaced, so a later position can't overwrite it.
  const homes = new WeakMap<DeviceCard, HTMLElement>();

  /** Remembers the original place of each card, before any has been moved. */
  function rememberDeviceCardHomes(): void {
    for (const [place, card] of deviceCards().entries()) {
      const home = card.parentElement;
      // A card that is already in the connected grid gets no home, because its parent there isn't
      // the place to return to.
      if (homes.has(card) || !home || home === dom.deviceConnectedGrid) continue;
      homes.set(card, home);
      card.dataset.libraryIndex = String(place);
      // Counts from 1 within the home grid, so the third card gets "3". A number that the page
      // already carries wins.
      card.dataset.libraryOrder ??= String(deviceCards(home).indexOf(card) + 1);
    }
  }

  function placeConnectedDeviceCards(): void {
    rememberDeviceCardHomes();
    // In preview mode the list is empty, so cards at the top go home and the section is hidden.
    const cards = page.modes.rProPreviewEnabled() ? [] : deviceCards();
    const connected = cards.filter(({ classList }) => classList.contains("is-current"));
    const connecting = cards.filter(({ classList }) => classList.contains("is-connecting"));
    // Page order keeps a card from jumping when it changes from connecting to connected.
    const listed = [...connected, ...connecting].sort(
      (left, right) => Number(left.dataset.libraryIndex) - Number(right.dataset.libraryIndex),
    );
    for (const card of deviceCards(dom.deviceConnectedGrid)) {
      if (!listed.includes(card)) homes.get(card)?.append(card);
    }
    arrange(dom.deviceConnectedGrid, listed);

    const searching = page.discovery.deviceDiscovery.keyboardSearching && !state.connected;
    const busy = connecting.length > 0 || (searching && !page.modes.rProPreviewEnabled());
    dom.deviceConnectedSection.hidden = listed.length === 0 && !busy;
    dom.deviceConnectedSection.classList.toggle("is-busy", busy);
    dom.deviceConnectedSection.ariaBusy = String(busy);
    setText(dom.deviceConnectedCount, countText(busy, listed.length, connected.length));
    page.discovery.rememberConnectedDeviceCards(connected);
  }

  function sortDeviceCards(): void {
    const grids = new Set(deviceCards().map((card) => card.parentElement));
    grids.delete(dom.deviceConnectedGrid);
    for (const grid of grids) {
      if (!grid) continue;
      const cards = deviceCards(grid);
      // Ranks are worked out once per card, since a sort can compare the same card several times.
      const ranks = new Map(cards.map((card) => [card, cardRank(card, state.deviceLibrary.records)]));
      arrange(
        grid,
        cards.sort((left, right) => compareRanks(ranks.get(left) ?? [], ranks.get(right) ?? [])),
      );
    }
  }

  return {
    placeDeviceCards() {
      // Read before the moves, because afterwards the document no longer tells which card had the
      // focus.
      const focused = document.activeElement;
      placeConnectedDeviceCards();
      sortDeviceCards();
      // An element that moves loses the focus.
      if (
        focused instanceof HTMLElement &&
        focused !== document.activeElement &&
        homes.has(focused as DeviceCard)
      ) {
        focused.focus({ preventScroll: true });
      }
    },
  };
}

/**
 * A running connection outranks the count: with one open and one connecting device the text is
 * "Connecting".
 */
function countText(busy: boolean, listed: number, connected: number): string {
  if (busy) return listed > 0 ? "Connecting" : DEVICE_DISCOVERY_MESSAGE;
  return connected === 1 ? "1 device" : `${connected} devices`;
}

/**
 * Puts the cards in order. Cards that are in place aren't moved, because that would drop their hover and
 * focus.
 */
function arrange(grid: HTMLElement, cards: readonly DeviceCard[]): void {
  const present = deviceCards(grid);
  if (present.length === cards.length && present.every((card, place) => card === cards[place])) return;
  grid.append(...cards);
}

/**
 * Returns the sort key of a card. Lower numbers come first: open devices, then the last used, then the finish
 * that was used.
 */
function cardRank(card: DeviceCard, records: readonly AccountPeripheral[]): number[] {
  const { family, modelKey } = cardDevice(card);
  const record = accountPeripheralRecord(records, accountPeripheralTypeForFamily(family), modelKey);
  // An empty or unreadable date parses to NaN, which becomes 0 and puts the card behind those used
  // more recently.
  const lastUsed = Date.parse(record?.last_connected_at || record?.first_connected_at || "") || 0;
  const sameFinish = Boolean(record?.display_name) && record?.display_name === deviceCardDisplayName(card);
  return [
    card.classList.contains("is-current") ? 0 : 1,
    -lastUsed,
    sameFinish ? 0 : 1,
    Number(card.dataset.libraryOrder),
  ];
}

/**
 * Compares at the first place that differs, so later numbers only break ties: [1, -500, 1, 2]
 * comes before [1, -300, 0, 1], because -500 is less than -300.
 */
function compareRanks(left: readonly number[], right: readonly number[]): number {
  const place = left.findIndex((value, index) => value !== right[index]);
  return place < 0 ? 0 : (left[place] ?? 0) - (right[place] ?? 0);
}
