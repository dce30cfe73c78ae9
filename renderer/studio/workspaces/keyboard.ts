import { isVo61Layout } from "../../devices/he-keyboard/layout-detection";
import { settingsAreMixed } from "../../features/profiles/page-owner";
import { familyForModel, isMechanicalFamily, peripheralModel, sameCatalogModel } from "../../registry";
import type { Studio } from "../core/page";
import { ROOT_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";

/** Pages of connected keyboards, and the way there for those that aren't connected yet. */
export interface KeyboardWorkspaces {
  /** Shows the keyboard that is on screen or connected. False when another page is just opening. */
  showStudioWorkspace(message?: string): Promise<boolean>;
  openHeKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  openMechanicalKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  /** The user has only looked at another model: this one's page again, and its keyboard without a chooser. */
  returnToKeyboard(modelKey: string, skin: string, device: HIDDevice | null): Promise<boolean>;
}

export function createKeyboardWorkspaces(studio: Studio): KeyboardWorkspaces {
  const { state, page } = studio;
  const { deviceLibrary } = state;
  const owner = createProfileOwner(studio);
  /** Counts the models that the user has chosen: the latest wins. */
  let choices = 0;

  function openingTab(): string {
    const tab = deviceLibrary.lastHeTab || "trigger";
    // The typing test would hide the switch that ends Clean up mode.
    return tab === "typing" && state.cleanupModeActive ? "trigger" : tab;
  }

  /** A connection takes the place of whatever page it finds; a click can be taken back. */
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

  /** Another keyboard would have to be disconnected first. */
  function refuseLockedModel(): false {
    const name = peripheralModel(state.layoutName)?.displayName ?? page.identity.layoutDisplayName();
    page.core.log("Keyboard model locked", `${name} is the keyboard connected in this session.`);
    return false;
  }

  /** False when another model was chosen meanwhile. */
  async function browse(modelKey: string): Promise<boolean> {
    page.modes.syncLocalFirmwareValidationTargetForLayout(modelKey);
    if (modelKey === state.layoutName) return true;
    // The start may still be reading the layouts.
    if (!state.rawLayouts.has(modelKey)) await page.startUp.waitForLocalProfiles();
    if (!(await page.readIn.setLayout(modelKey))) return false;
    await page.profiles?.activateProfileForLayout(modelKey);
    page.profiles?.persistProfiles();
    return true;
  }

  /** The two 61-size boards look the same on USB: the card says which one it is. */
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
    // Hardware variants share a card; profiles are the variant's own.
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
        // The card names the finish too; the saved profile, applied meanwhile, may name another.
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
