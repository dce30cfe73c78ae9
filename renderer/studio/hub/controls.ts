import { type Binding, bindAll } from "../../core/bind";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { isKeyboardFamily } from "../../registry";
import { reportConnectionFailure } from "../connection/connection-failure";
import { cardDevice, type DeviceCard, deviceCards } from "./device-cards";
import { setDeviceCategory } from "./device-hub";
import { openDeviceCard } from "./open-card";

export function bindDeviceCards(studio: Studio): void {
  const { state, dom, page } = studio;
  const { deviceLibrary } = state;

  /** Opens a card once. The second half of a double click must not open another device chooser. */
  const open = async (card: DeviceCard) => {
    const { opening: earlier, switching } = deviceLibrary;
    if (earlier === card) return;
    deviceLibrary.opening = card;
    try {
      await page.navigation.familySwitchSettled();
      // The device list was closing when the user clicked. Ignore the click, which could disconnect the next
      // page's keyboard.
      if (switching && !earlier && deviceLibrary.view !== "hub") return;
      // A keyboard that is still connecting would replace this one, so wait for it.
      if (isKeyboardFamily(cardDevice(card).family)) await page.connection.earlierConnectionsSettled();
      if (deviceLibrary.opening !== card) return;
      await openDeviceCard(studio, card);
    } catch (error) {
      // This page doesn't show the activity log.
      await reportConnectionFailure(studio, error);
    } finally {
      if (deviceLibrary.opening === card) deviceLibrary.opening = null;
    }
  };

  bindAll(studio, [
    ...deviceCards().flatMap((card): Binding[] => [
      [card, "pointerdown", () => page.core.preloadSdk(cardDevice(card).modelKey)],
      [card, "click", () => open(card)],
    ]),
    ...$$("[data-device-category]").map(
      (button) =>
        [button, "click", () => setDeviceCategory(state, button.dataset.deviceCategory ?? "")] as const,
    ),
    [dom.ovCordaDeviceButton, "click", () => page.hub.openDeviceHub("headsets")],
    [dom.tormakMouseDeviceButton, "click", () => page.hub.openDeviceHub("mouse")],
  ]);
}
