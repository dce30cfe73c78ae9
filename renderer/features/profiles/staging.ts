/*
 * Puts a profile's settings into the page's state and redraws the page from it. The model is
 * settled first, since settings of another model are refused. Then the model's driver takes the
 * data, or, if it has none, the Hall-effect members are staged one by one and the controls are
 * drawn again. The result tells whether the page still shows the same model at the end, and only
 * then is an active profile noted as the one shown.
 */
import type { GamepadState } from "../../core/state/gamepad";
import type { MappedKey } from "../../core/state/keys";
import type { ProfileData, ProfileRecord } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { errorMessage } from "../../core/texts";
import { gamepadTargetByCode, gamepadTargetForMapping } from "../../devices/he-keyboard/controller-modes";
import { applyLocalKeyUpdates } from "../../he-workspace/keymap/mapped-keys";
import { safeMapEntries } from "../../he-workspace/keys/colors";
import { modelSupports } from "../../registry";
import type { ProfileContext } from "./context";
import { profileDriverForModel } from "./drivers";
import { inTravelSteps } from "./hardware/travel-steps";
import { HE_MEMBER_NAMES, HE_MEMBERS } from "./he-profile";
import { noteShownProfile } from "./shown-profile";

export interface ProfileStaging {
  /**
   * Shows the settings on the page, as if the user had set them there, without writing the device. Returns false if the page
   * shows another model.
   */
  applyProfileSnapshot(data: unknown, options?: { silent?: boolean }): Promise<boolean>;
  /** Shows the active profile's settings. Later edits on the page are saved in this profile. */
  showActiveProfile(profile: ProfileRecord): Promise<void>;
  /** Shows the profile's view of the keyboard. */
  applyProfilePresentation(data: ProfileData): void;
  sanitizedGamepadPresets(stored: unknown): GamepadState["gamepadPresets"];
  harvestLegacyGamepadEntries(map: Map<number, MappedKey>): void;
}

export function createProfileStaging(context: ProfileContext): ProfileStaging {
  const { state, page, profiles } = context;

  function applyProfilePresentation({ keyboardView }: ProfileData): void {
    // The profile's own view comes first, then the account's. Any other value than "2d" or "3d" is
    // passed over, so a profile without a view on a signed-out page gets "3d".
    const saved = [keyboardView, state.auth.accountSettings?.keyboardView];
    const view = saved.find((view) => view === "2d" || view === "3d") ?? "3d";
    // Showing a profile isn't the user's choice of a view, so it is saved neither in the profile
    // nor in the account.
    if (view !== state.keyboardView)
      page.view.setKeyboardView(view, { persistProfile: false, persistAccount: false });
  }

  function sanitizedGamepadPresets(stored: unknown): GamepadState["gamepadPresets"] {
    const lists = isRecord(stored) ? stored : {};
    const preset = (mode: "xbox" | "classical") => {
      // The cast checks nothing, so the filter tests each index and code. If an index occurs
      // twice, the last accepted entry wins: [1, "buttonA"] stays even if [1, "throttle"] follows.
      const entries = safeMapEntries(lists[mode]) as [number, string][];
      return new Map(
        entries.filter(
          ([index, code]) => Number.isInteger(index) && index >= 0 && gamepadTargetByCode(mode, code),
        ),
      );
    };
    return { xbox: preset("xbox"), classical: preset("classical") };
  }

  // Moves controls out of the given key map into the presets in the state, and changes both in
  // place. The presets must therefore be in the state before this runs.
  function harvestLegacyGamepadEntries(map: Map<number, MappedKey>): void {
    for (const [index, action] of map) {
      const target = gamepadTargetForMapping(action);
      if (!target) continue;
      map.delete(index);
      const preset = state.gamepadPresets[target.gamepadMode];
      // A control that the preset already has for this key takes priority. The old entry has left
      // the key map in either case.
      if (!preset.has(index)) preset.set(index, target.code);
    }
  }

  /** Keeps the keyboard's USB mode, and shows that mode's controls on the keys. */
  function stageGamepadMode(mode: GamepadState["gamepadMode"]): void {
    state.gamepadMode = mode;
    if (mode === "disabled" || !page.gamepad) return;
    // A failure here is only logged, so that the rest of the page is still redrawn. The mode stays
    // set.
    try {
      applyLocalKeyUpdates(state, page.gamepad.gamepadPresetUpdates(mode), "default");
    } catch (error) {
      page.core.log("Gamepad preset staging skipped", errorMessage(error));
    }
  }

  // Must run after all members are staged, because the controls would otherwise show the former
  // settings.
  function redraw(data: ProfileData): void {
    page.keymap.refreshKeySelects();
    page.keymap.renderKeyGroups();
    page.lighting.renderLightingControls();
    page.lighting.renderLightingLayerControls();
    page.performance.renderPerformanceControls();
    page.advanced.renderMacroSummary();
    page.advanced.renderAdvancedSummary();
    page.socd.renderSocdSummary();
    page.gameLock.renderWinLockControls();
    page.performance.renderAxisControls();
    page.gamepad?.renderGamepadControls();
    // Only the key map shows which layer is selected.
    page.selection.setLayer(data.layer === "fn" && state.activeTab === "keymap" ? "fn" : "default");
    page.heWorkspace.renderKeyboard();
    page.sidePanel.renderAxisBars();
    page.ranges.syncRangeProgress();
  }

  async function applyProfileSnapshot(given: unknown, { silent = false } = {}): Promise<boolean> {
    if (!isRecord(given)) return false;
    const data = given as ProfileData;
    // Read before anything is awaited or staged, so that the mode in use is kept and not one from
    // the profile.
    const { gamepadMode } = state;
    const { layout } = data;
    // A connected keyboard decides which model the page shows, even if it has replaced the profile's keyboard just now.
    const mayShowModel = !state.profileBusy && !page.core.hasDevice();
    // The page changes its model only for a known layout that isn't locked and isn't shown
    // already. Otherwise the check below decides whether the settings fit.
    if (
      mayShowModel &&
      state.rawLayouts.has(layout) &&
      !modelSupports(layout, "launchLocked") &&
      layout !== state.layoutName
    ) {
      await page.readIn.setLayout(layout);
    }
    // Another model can't use these settings.
    if (layout && layout !== profiles.currentProfileModelKey()) return false;
    // Comes after the check, so that refused settings don't change the view either.
    applyProfilePresentation(data);

    // Taken after a possible change of model, which would otherwise make the comparison at the end
    // fail. That comparison notices if another layout was loaded while the driver was working.
    const model = state.layout;
    const driver = profileDriverForModel(page, profiles.currentProfileModelKey());
    if (driver) await driver.apply(data, { silent });
    else {
      const own = inTravelSteps(data, page);
      // A member without a stage function leaves the state as it is.
      for (const name of HE_MEMBER_NAMES) HE_MEMBERS[name].stage?.(context, own);
      // Follows the members, so that the mode's controls are put on the key maps just staged.
      stageGamepadMode(gamepadMode);
      redraw(data);
      if (!silent) {
        page.core.log("Profile loaded", profiles.currentProfile()?.name ?? profiles.currentProfileModelKey());
      }
    }
    profiles.renderProfileSelect();
    return state.layout === model;
  }

  return {
    applyProfilePresentation,
    sanitizedGamepadPresets,
    harvestLegacyGamepadEntries,
    applyProfileSnapshot,

    async showActiveProfile(profile) {
      // If the settings weren't shown, or the model changed meanwhile, the profile isn't noted,
      // since later edits on the page wouldn't belong to it.
      if (await applyProfileSnapshot(profile.data, { silent: true })) noteShownProfile(state, profile);
    },
  };
}
