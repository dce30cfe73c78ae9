import { isKeyboardFamily } from "../../registry";
import { reportConnectionFailure } from "../connection/connection-failure";
import { type Binding, bindAll } from "../core/bind";
import { $$ } from "../core/dom";
import type { Studio } from "../core/page";
import { cardDevice, type DeviceCard, deviceCards } from "./device-cards";
import { setDeviceCategory } from "./device-hub";
import { openDeviceCard } from "./open-card";

export function bindDeviceCards(studio: Studio): void {
  const { state, dom, page } = studio;
  const { deviceLibrary } = state;

  /** The second half of a double click must not ask for a device again. */
  const open = async (card: DeviceCard) => {
    const { opening: earlier, switching } = deviceLibrary;
    if (earlier === card) return;
    deviceLibrary.opening = card;
    try {
      await page.navigation.familySwitchSettled();
      // The device list was on its way out: a click back to its page must not cost the keyboard there.
      if (switching && !earlier && deviceLibrary.view !== "hub") return;
      // A keyboard that was chosen before and is being connected would take the place of this one.
      if (isKeyboardFamily(cardDevice(card).family)) await page.connection.earlierConnectionsSettled();
      if (deviceLibrary.opening !== card) return;
      await openDeviceCard(studio, card);
    } catch (error) {
      // The activity log isn't on this page.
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
