import type { Studio } from "../../core/page";
import { isVo61Layout } from "../../devices/he-keyboard/layout-detection";
import { settingsAreMixed } from "../../features/profiles/page-owner";
import { familyForModel, isMechanicalFamily, peripheralModel, sameCatalogModel } from "../../registry";
import { ROOT_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";

/** Opens the pages of connected keyboards, and connects those that aren't connected yet. */
export interface KeyboardWorkspaces {
  /** Shows the keyboard that is on screen or connected. Returns false if another page is just opening. */
  showStudioWorkspace(message?: string): Promise<boolean>;
  openHeKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  openMechanicalKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  /**
   * Returns to this keyboard's page after the user only looked at another model, and reconnects it without a
   * chooser.
   */
  returnToKeyboard(modelKey: string, skin: string, device: HIDDevice | null): Promise<boolean>;
}

export function createKeyboardWorkspaces(studio: Studio): KeyboardWorkspaces {
  const { state, page } = studio;
  const { deviceLibrary } = state;
  const owner = createProfileOwner(studio);
  /** Number of models that the user has chosen. Only the latest choice takes effect. */
  let choices = 0;

  function openingTab(): string {
    const tab = deviceLibrary.lastHeTab || "trigger";
    // The typing test would hide the switch that ends Clean up mode.
    return tab === "typing" && state.cleanupModeActive ? "trigger" : tab;
  }

  /**
   * Shows the keyboard's page. After a connection it replaces the current page; after a click the user can go
   * back.
   */
  async function showKeyboard(message: string, history: { replace: boolean }): Promise<boolean> {
    if (deviceLibrary.switching) return false;
    const family = familyForModel(state.layoutName) || "he-keyboard";
    const returning = owner.isPeripheral();
    owner.handOver(state.layoutName, returning);
    await page.navigation.openDevicePage({
      family,
      view: "studio",
      message,
      onSwap() {
        page.navigation.writeAppRoute(ROOT_ROUTE, history);
        page.navigation.setTab(isMechanicalFamily(family) ? "lighting" : openingTab());
      },
    });
    if (returning) await restoreProfile(state.layoutName);
    return true;
  }

  /**
   * Activates the keyboard's profile before its page can save anything. If the profile was changed on another computer,
   * writes the changes to the keyboard.
   */
  async function restoreProfile(modelKey: string): Promise<void> {
    const { profiles } = page;
    if (!profiles || !state.auth.localProfilesReady) return;
    const profile = await profiles.activateProfileForLayout(modelKey);
    if (page.core.hasDevice() && !settingsAreMixed(studio))
      await profiles.reconcileActiveProfileAfterHydration(profile);
  }

  /** Refuses another model, because the connected keyboard would have to be disconnected first. */
  function refuseLockedModel(): false {
    const name = peripheralModel(state.layoutName)?.displayName ?? page.identity.layoutDisplayName();
    page.core.log("Keyboard model locked", `${name} is the keyboard connected in this session.`);
    return false;
  }

  /** Shows another model. Returns false if the user chose a different one in the meantime. */
  async function browse(modelKey: string): Promise<boolean> {
    page.modes.syncLocalFirmwareValidationTargetForLayout(modelKey);
    if (modelKey === state.layoutName) return true;
    // The layouts may still be loading.
    if (!state.rawLayouts.has(modelKey)) await page.startUp.waitForLocalProfiles();
    if (!(await page.readIn.setLayout(modelKey))) return false;
    await page.profiles?.activateProfileForLayout(modelKey);
    page.profiles?.persistProfiles();
    return true;
  }

  /** Returns the 61-size board that a card names, or "". The two boards look the same on USB. */
  const boardOf = (modelKey: string) => (isVo61Layout(modelKey) ? modelKey : "");

  async function connectCard(modelKey: string): Promise<boolean> {
    const choice = choices;
    const board = boardOf(modelKey);
    if (await page.connection.connectApprovedModel(modelKey, board)) return true;
    return choice === choices && page.connection.connectChosenModel(modelKey, board);
  }

  async function open(cardModel: string, skin: string, connect = connectCard): Promise<boolean> {
    choices += 1;
    const choice = choices;
    // Hardware variants share a card, but each has its own profiles.
    const modelKey = state.connected ? state.layoutName : cardModel;
    const returning = owner.isPeripheral();
    const giveBack = owner.handOver(modelKey, returning || !state.connected);
    deviceLibrary.modelKey = modelKey;
    if (!state.connected) {
      if (!(await browse(modelKey)) || choice !== choices) return false;
      const needsKeyboard =
        !page.modes.hasLocalRilo3dTestUnlock() || isMechanicalFamily(familyForModel(modelKey));
      if (needsKeyboard) {
        const connected = await connect(modelKey);
        // The card also names the finish. The saved profile has been applied by now and may name another.
        if (connected && skin && sameCatalogModel(modelKey, state.layoutName)) page.view.setRiloSkin(skin);
        return connected;
      }
    }
    if (returning) await restoreProfile(modelKey);
    if (skin) page.view.setRiloSkin(skin);
    const opened = await showKeyboard("Keyboard connected", { replace: false });
    if (!opened) giveBack();
    return opened;
  }

  return {
    showStudioWorkspace: (message = "Keyboard connected") => showKeyboard(message, { replace: true }),

    async openHeKeyboardWorkspace(modelKey, skin = "") {
      const requested = peripheralModel(modelKey)?.layoutFile ? modelKey : state.layoutName;
      const matches = page.hub.connectedKeyboardMatches("he-keyboard", requested, skin);
      return state.connected && !matches ? refuseLockedModel() : open(requested, skin);
    },

    returnToKeyboard: (modelKey, skin, device) =>
      open(modelKey, skin, async () => {
        const isThere = device !== null && (await navigator.hid.getDevices()).includes(device);
        return isThere && page.connection.autoConnectApprovedDevice(device, boardOf(modelKey), modelKey);
      }),

    async openMechanicalKeyboardWorkspace(modelKey, skin = "") {
      if (page.modes.rProPreviewEnabled()) return page.modes.openRProPreview(modelKey, skin || "black");
      const family = familyForModel(modelKey);
      if (!isMechanicalFamily(family)) return false;
      const matches = page.hub.connectedKeyboardModelMatches(family, modelKey);
      return state.connected && !matches ? refuseLockedModel() : open(modelKey, skin);
    },
  };
}
