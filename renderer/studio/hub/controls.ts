import { type Binding, bindAll } from "../../core/bind";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { pause } from "../../devices/hid/pause";
import { isKeyboardFamily } from "../../registry";
import { reportConnectionFailure } from "../connection/connection-failure";
import { cardDevice, type DeviceCard, deviceCards } from "./device-cards";
import { setDeviceCategory } from "./device-hub";
import { openDeviceCard } from "./open-card";

const LOOK_EVERY_MS = 20;
/** Time after which mice and headsets no longer wait for a keyboard, which may never answer. */
const SLOW_MS = 6000;

export function bindDeviceCards(studio: Studio): void {
  const { state, dom, page } = studio;
  const { deviceLibrary } = state;
  let keyboardsOpening = 0;

  /** Waits for a keyboard that is still being opened, because it would replace the next page. */
  async function earlierKeyboardOpened(): Promise<void> {
    // An open chooser closes when the next one opens.
    while (keyboardsOpening > 0 && document.body.dataset.gatePulse !== "active") await pause(LOOK_EVERY_MS);
    await page.connection.earlierConnectionsSettled();
  }

  /** Opens a card once. The second half of a double click must not open another device chooser. */
  const open = async (card: DeviceCard) => {
    const { opening: earlier, switching } = deviceLibrary;
    if (earlier?.card === card) return;
    const opening = { card };
    const isLatest = () => deviceLibrary.opening === opening;
    deviceLibrary.opening = opening;
    try {
      await page.navigation.familySwitchSettled();
      // The device list was closing when the user clicked. Ignore the click, which could disconnect the next
      // page's keyboard.
      if (switching && !earlier && deviceLibrary.view !== "hub") return;
      const isKeyboard = isKeyboardFamily(cardDevice(card).family);
      const opened = earlierKeyboardOpened();
      await (isKeyboard ? opened : Promise.race([opened, pause(SLOW_MS)]));
      await page.navigation.familySwitchSettled();
      if (!isLatest()) return;
      if (isKeyboard) keyboardsOpening += 1;
      await openDeviceCard(studio, card, isLatest).finally(() => {
        if (isKeyboard) keyboardsOpening -= 1;
      });
    } catch (error) {
      // This page doesn't show the activity log.
      await reportConnectionFailure(studio, error);
    } finally {
      if (isLatest()) deviceLibrary.opening = null;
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
