/*
 * Declares what controller mode gets from the rest of the page: the shared state, the DOM and a
 * narrow selection of page functions. The selections are made with `Pick`, so using a function
 * that isn't listed fails to compile, and a new dependency has to be added here first.
 */
import type { StudioDom } from "../../core/dom";
import type { PageFunctions } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { GamepadState } from "../../core/state/gamepad";

/** The parts of the page that controller mode uses. */
export interface GamepadContext {
  /**
   * The mode's own state comes whole, the studio's only by the listed fields. `readonly` fixes the
   * reference and doesn't freeze the fields behind it.
   */
  readonly state: GamepadState &
    Pick<
      StudioState,
      | "activeTab"
      | "advancedKeys"
      | "connected"
      | "deviceInfo"
      | "fixedFnIndexes"
      | "fixedGroups"
      | "keyMaps"
      | "layer"
      | "layout"
      | "layoutName"
      | "macros"
      | "manager"
      | "pendingKey"
      | "selected"
    >;
  readonly dom: StudioDom;
  readonly page: GamepadPage;
}

/**
 * These three are taken over whole, and `Pick` keeps them optional where PageFunctions does. The
 * others are cut down to single functions.
 */
export type GamepadPage = Pick<PageFunctions, "firmware" | "profiles" | "rail"> & {
  readonly connection: Pick<
    PageFunctions["connection"],
    "openApprovedDevice" | "connectReturnedBoard" | "handleHeKeyboardDisconnect"
  >;
  readonly core: Pick<PageFunctions["core"], "hasDevice" | "log" | "writeHardware">;
  readonly gameLock: Pick<PageFunctions["gameLock"], "hostPlatform">;
  readonly gate: Pick<PageFunctions["gate"], "settleGamepadHidChooserBeacon" | "showGamepadHidChooserBeacon">;
  readonly heWorkspace: Pick<PageFunctions["heWorkspace"], "renderKeyboard">;
  readonly identity: Pick<
    PageFunctions["identity"],
    "isStudioConfigDevice" | "studioConfigDeviceMatchesModel"
  >;
  readonly keymap: Pick<
    PageFunctions["keymap"],
    | "applyKeyMapping"
    | "coveredAction"
    | "inKeyMapTurn"
    | "ingestKeyMap"
    | "readFirmwareKeyMap"
    | "reloadKeyMap"
    | "selectPendingKey"
    | "writeKeyMappingsVerified"
  >;
  readonly live: Pick<
    PageFunctions["live"],
    "clearLiveDepths" | "stopLiveTriggerTest" | "syncLiveTriggerTest"
  >;
  readonly readIn: Pick<PageFunctions["readIn"], "changesChecked">;
  readonly selection: Pick<PageFunctions["selection"], "setLayer">;
};
