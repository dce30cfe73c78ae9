import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import { gamepadState } from "../../core/state/gamepad";
import { emptyCalibrationState } from "../../core/state/he-settings";
import { errorMessage } from "../../core/texts";
import { forgetShownProfile } from "../../features/profiles/shown-profile";
import { normalizeLayout } from "../../he-workspace/keys/layout";
import { normalizeRiloSkin } from "../../he-workspace/view/finishes";
import { PERIPHERAL_KEYBOARD } from "../../registry";
import type { LayoutRecord } from "../../registry/key-records";

export interface ModelSwitch {
  /**
   * Switches to another keyboard model and clears what belonged to the old one. Returns false if a later
   * switch has replaced this one. Throws, without changing anything, if the model's SDK or layout can't be
   * loaded.
   */
  setLayout(modelKey: string): Promise<boolean>;
}

export function createModelSwitch({ state, page }: Studio): ModelSwitch {
  let latestSwitch = 0;

  return {
    async setLayout(modelKey) {
      const thisSwitch = ++latestSwitch;
      const raw = state.rawLayouts.get(modelKey);
      if (!raw)
        throw new Error(
          `The layout of ${page.identity.layoutDisplayName(modelKey)} is missing. Reload the page.`,
        );
      const layout = normalizeLayout(raw, modelKey);
      // The panels build keys and colors with the model's own SDK.
      await Promise.all([
        page.core.ensureSdkForModel(modelKey),
        page.workspaces.ensureControllerForModel(modelKey),
      ]);
      if (thisSwitch !== latestSwitch) return false;

      showModel(state, layout);
      page.mechanical?.forgetFormerModel();
      page.navigation.syncLayoutSelect();
      page.trigger.applyTriggerScaleForLayout(modelKey);
      try {
        state.manager?.setLayout(page.core.makeSdkLayout());
      } catch (error) {
        page.core.log("Layout staging failed", errorMessage(error));
      }

      // Models of one family may have different sections.
      page.rail.render();
      page.heWorkspace.renderKeyboard();
      page.advanced.renderAdvancedSummary();
      page.advanced.renderAdvancedRemapAvailability();
      page.performance.renderCalibrationStatus();
      if (state.connected) page.gate.updateConnectionStatus();
      page.core.log("Layout loaded", page.identity.layoutDisplayName(modelKey));
      return true;
    },
  };
}

/**
 * Shows the new model. Fields that aren't listed here belong to the user or to the open keyboard, and are
 * kept.
 */
function showModel(state: StudioState, layout: LayoutRecord): void {
  const { gamepadMode, gamepadBusy, gamepadMessage, gamepadModeChoosing, gamepadPresets } = gamepadState();
  forgetShownProfile(state, PERIPHERAL_KEYBOARD);
  Object.assign(state, {
    layoutName: layout.name,
    layout,
    riloSkin: normalizeRiloSkin(state.riloSkin, layout.name),
    fixedFnIndexes: new Set(layout.keys.filter(({ code }) => code === "KeyFn").map(({ index }) => index)),
    selectionAnchorIndex: null,
    gamepadMode,
    gamepadBusy,
    gamepadMessage,
    gamepadModeChoosing,
    gamepadPresets,
    profileKeyMaps: null,
    otherLayerColors: undefined,
    macros: [],
    macroProfile: null,
    advancedKeys: [],
    socdList: [],
    axisList: [],
    keyAxis: [],
    deadband: [],
    calibration: emptyCalibrationState(),
  } satisfies Partial<StudioState>);
  const perKey = [state.triggers, state.liveDepths, state.liveDepthTimes, state.keyColors];
  for (const settings of [state.selected, state.keyMaps.default, state.keyMaps.fn, ...perKey])
    settings.clear();
}
