import type { Studio } from "../../core/page";
import {
  isKeyboardFamily,
  isMechanicalFamily,
  keyboardModelsShareHardware,
  PERIPHERAL_MOUSE,
} from "../../registry";
import { refusesModel } from "../connection/refuses-model";
import { cardDevice, type DeviceCard } from "./device-cards";
import { deviceCardIsCurrent } from "./device-hub";

/**
 * Handles a click on a card. Returns false if no page opened. `isLatest` returns false once the user has chosen
 * something else, whose page then stays open.
 */
export async function openDeviceCard(
  studio: Studio,
  card: DeviceCard,
  isLatest = () => true,
): Promise<boolean> {
  const { state, page } = studio;
  const { family, modelKey, skin } = cardDevice(card);
  if (card.ariaDisabled === "true") {
    if (!card.disabled) page.gate.setGateState("error", card.title);
    return false;
  }
  if (page.modes.rProPreviewEnabled()) {
    return family === "r-pro-keyboard" && page.workspaces.openMechanicalKeyboardWorkspace(modelKey, skin);
  }
  if (refusesModel(page, modelKey)) return false;

  const otherKeyboard =
    isKeyboardFamily(family) &&
    state.connected &&
    !deviceCardIsCurrent(studio, card) &&
    !page.hub.connectedKeyboardModelMatches(family, modelKey) &&
    !keyboardModelsShareHardware(modelKey, state.layoutName);
  if (otherKeyboard) return page.connection.switchKeyboardTo(family, modelKey, skin);
  if (isMechanicalFamily(family)) return page.workspaces.openMechanicalKeyboardWorkspace(modelKey, skin);
  if (family === "he-keyboard") return page.workspaces.openHeKeyboardWorkspace(modelKey, skin);
  if (family === "headset") return page.workspaces.openOvCordaWorkspace(modelKey, skin);
  if (family !== "tormak-mouse") return false;
  const open = () => openMouseCard(page, modelKey, skin, isLatest);
  return page.readIn.whileSettingsAreMixed(open, PERIPHERAL_MOUSE);
}

/**
 * Connects the mouse, then opens its page. If the user closes the chooser, the library stays open. The
 * mouse's page shows any other error.
 */
export async function openMouseCard(
  page: Studio["page"],
  modelKey: string,
  skin: string,
  isLatest = () => true,
): Promise<boolean> {
  const before = page.mouse?.connected()
    ? { modelKey: page.mouse.modelKey(), skin: page.mouse.skin() }
    : null;
  const isSelected = await page.discovery.selectMouseModel(modelKey);
  const { mouse } = page;
  if (!isSelected || !mouse || !isLatest()) return false;
  if (skin) mouse.setSkin(skin);
  if (!mouse.connected()) {
    const connected = await mouse.connect({ request: true });
    if (!connected && mouse.connectionCancelled()) {
      // The mouse that was connected before had to be disconnected for this one.
      if (before) void page.discovery.connectMouseInBackground(before.modelKey, before.skin);
      return false;
    }
  }
  // The device list may only just be opening.
  await page.navigation.familySwitchSettled();
  return isLatest() && page.workspaces.openTormakMouseWorkspace(modelKey, skin);
}
