import type { KeyAction } from "../../devices/he-keyboard/controller-modes";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";
import type { StudioDom } from "../../studio/core/dom";
import type { PageFunctions } from "../../studio/core/page";
import type { StudioState } from "../../studio/core/state";
import type { GamepadState } from "../../studio/core/state/gamepad";
import type { KeyMapUpdate, MappedKey } from "../../studio/core/state/keys";

/** The parts of the page that controller mode uses. */
export interface GamepadContext {
  readonly state: GamepadState &
    Pick<
      StudioState,
      "connected" | "deviceInfo" | "keyMaps" | "layer" | "layout" | "layoutName" | "manager" | "pendingKey"
    >;
  readonly dom: StudioDom;
  readonly page: GamepadPage;
  readonly keys: GamepadKeys;
  readonly texts: GamepadTexts;
  /** Makes a group of buttons one stop of the Tab key. Call the returned function after drawing the buttons again. */
  followArrows(group: HTMLElement): () => void;
}

export type GamepadPage = Pick<PageFunctions, "firmware" | "profiles" | "rail"> & {
  readonly connection: Pick<
    PageFunctions["connection"],
    "openApprovedDevice" | "connectReturnedBoard" | "handleHeKeyboardDisconnect"
  >;
  readonly core: Pick<PageFunctions["core"], "hasDevice" | "log" | "writeHardware">;
  readonly gameLock: Pick<PageFunctions["gameLock"], "hostPlatform">;
  readonly gate: Pick<PageFunctions["gate"], "settleGamepadHidChooserBeacon" | "showGamepadHidChooserBeacon">;
  readonly heWorkspace: Pick<PageFunctions["heWorkspace"], "renderKeyboard">;
  readonly identity: Pick<PageFunctions["identity"], "isStudioConfigDevice">;
  readonly keymap: Pick<
    PageFunctions["keymap"],
    | "applyKeyMapping"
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
  readonly selection: Pick<PageFunctions["selection"], "setLayer">;
};

/** The keyboard's layout and what its keys do. */
export interface GamepadKeys {
  /** Returns all keys that can be remapped. */
  layoutTargetKeys(): LayoutKey[];
  /** Returns the selected keys that can be remapped. */
  keymapTargetKeys(): LayoutKey[];
  layoutKeyByIndex(index: number): LayoutKey | null;
  factoryKeyForLayer(key: LayoutKey, layer: KeyLayer): Partial<MappedKey>;
  getDisplayKey(key: LayoutKey): Partial<MappedKey>;
  applyLocalKeyUpdates(updates: readonly KeyMapUpdate[], layer: KeyLayer): void;
  gamepadMappingMismatches(
    source: ReadonlyMap<number, KeyAction>,
    updates: readonly KeyMapUpdate[],
    layer: KeyLayer,
  ): KeyMapUpdate[];
}

export interface GamepadTexts {
  errorMessage(error: unknown): string;
  escapeHtml(value: unknown): string;
  setText(node: Node | null, value: unknown): void;
}
