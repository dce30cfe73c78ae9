import {
  DT61_AL_LAYOUT,
  DT61_PL_LAYOUT,
  familyForModel,
  isMechanicalFamily,
  peripheralModel,
} from "../../peripherals";
import type { Studio } from "../core/page";
import { ROOT_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";

/** Pages of connected keyboards, and the way there for those that aren't connected yet. */
export interface KeyboardWorkspaces {
  /** Shows the keyboard that is on screen or connected. False when another page is just opening. */
  showStudioWorkspace(message?: string): Promise<boolean>;
  openHeKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
  openMechanicalKeyboardWorkspace(modelKey: string, skin?: string): Promise<boolean>;
}

export function createKeyboardWorkspaces(studio: Studio): KeyboardWorkspaces {
  const { state, page } = studio;
  const { deviceLibrary } = state;
  const owner = createProfileOwner(studio);

  function openingTab(): string {
    const tab = deviceLibrary.lastHeTab || "trigger";
    // The typing test would hide the switch that ends Clean up mode.
    return tab === "typing" && state.cleanupModeActive ? "trigger" : tab;
  }

  async function showStudioWorkspace(message = "Keyboard connected"): Promise<boolean> {
    if (deviceLibrary.switching) return false;
    const family = familyForModel(state.layoutName) || "he-keyboard";
    const returning = owner.isPeripheral();
    owner.handOver(state.layoutName, returning);
    await page.openDevicePage({
      family,
      view: "studio",
      message,
      onSwap: () => page.setTab(isMechanicalFamily(family) ? "lighting" : openingTab()),
    });
    if (returning) await restoreProfile(state.layoutName);
    return true;
  }

  /** Before anything on the keyboard's page can save: what is active is still the profile of the device left. */
  async function restoreProfile(modelKey: string): Promise<void> {
    if (state.auth.localProfilesReady) await page.profiles?.activateProfileForLayout(modelKey);
  }

  /** Another keyboard would have to be disconnected first. */
  function refuseLockedModel(): false {
    const name = peripheralModel(state.layoutName)?.displayName ?? page.layoutDisplayName();
    page.log("Keyboard model locked", `${name} is the keyboard connected in this session.`);
    return false;
  }

  async function browseModel(modelKey: string): Promise<void> {
    if (modelKey === state.layoutName) return;
    await page.setLayout(modelKey);
    await page.profiles?.activateProfileForLayout(modelKey);
    page.profiles?.persistProfiles();
  }

  async function connect(modelKey: string, physicalLayout = ""): Promise<boolean> {
    const approved = await page.autoConnectApprovedDevice(null, physicalLayout, modelKey);
    return approved || page.connectDevice(false, null, physicalLayout, modelKey);
  }

  /** The card that was clicked names the finish; the saved profile, applied meanwhile, may name another. */
  function keepClickedFinish(modelKey: string, skin: string): void {
    if (skin && modelKey === state.layoutName) page.setRiloSkin?.(skin);
  }

  async function openHeKeyboardWorkspace(modelKey: string, skin = ""): Promise<boolean> {
    const requested = peripheralModel(modelKey)?.layoutFile ? modelKey : state.layoutName;
    if (state.connected && !page.connectedKeyboardMatches("he-keyboard", requested, skin)) {
      return refuseLockedModel();
    }
    const browsing = !state.connected;
    const returning = owner.isPeripheral();
    const giveBack = owner.handOver(requested, returning || browsing);
    deviceLibrary.modelKey = requested;
    if (browsing) {
      page.syncLocalFirmwareValidationTargetForLayout(requested);
      await browseModel(requested);
    }
    if (browsing && !page.hasLocalRilo3dTestUnlock()) {
      // The two 61-size boards look the same on USB: the card says which one it is.
      const physical = requested === DT61_AL_LAYOUT || requested === DT61_PL_LAYOUT ? requested : "";
      const connected = await connect(requested, physical);
      if (connected) keepClickedFinish(requested, skin);
      return connected;
    }

    if (returning) await restoreProfile(state.layoutName);
    if (skin) page.setRiloSkin?.(skin);
    const opened = await page.transitionDeviceFamily("he-keyboard", () => {
      page.writeAppRoute(ROOT_ROUTE);
      page.setDeviceSurface("studio");
      page.setTab(openingTab());
    });
    if (!opened) giveBack();
    return opened;
  }

  async function openMechanicalKeyboardWorkspace(modelKey: string, skin = ""): Promise<boolean> {
    if (page.rProPreviewEnabled()) return page.openRProPreview(modelKey, skin || "black");
    const family = familyForModel(modelKey);
    if (!isMechanicalFamily(family)) return false;
    if (state.connected && !page.connectedKeyboardModelMatches(family, modelKey)) return refuseLockedModel();

    const returning = owner.isPeripheral();
    const giveBack = owner.handOver(modelKey, returning || !state.connected);
    if (!state.connected) {
      if (modelKey !== state.layoutName) await page.setLayout(modelKey);
      if (skin) page.setRiloSkin?.(skin, { persist: false });
      await page.profiles?.activateProfileForLayout(modelKey);
      page.profiles?.persistProfiles();
      const connected = await connect(modelKey);
      if (connected) keepClickedFinish(modelKey, skin);
      return connected;
    }

    deviceLibrary.modelKey = modelKey;
    if (returning) await restoreProfile(modelKey);
    if (skin) page.setRiloSkin?.(skin);
    const opened = await showStudioWorkspace();
    if (opened) page.writeAppRoute(ROOT_ROUTE);
    else giveBack();
    return opened;
  }

  return { showStudioWorkspace, openHeKeyboardWorkspace, openMechanicalKeyboardWorkspace };
}
