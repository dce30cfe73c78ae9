import type { DeviceInfo, HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";

/** What the keyboard's SDK answers to a read; null when the read failed. */
type Answer<Read extends keyof HeSdkManager> = HeSdkManager[Read] extends (
  ...values: never[]
) => Promise<infer Value>
  ? Value | null
  : never;

/**
 * What the page asks of the keyboard workspace's screens. A screen that the page is built without leaves its
 * functions out, and whoever calls them goes on without them.
 */
export interface PanelFunctions {
  // Canvas and selection
  renderKeyboard(): void;
  scheduleResponsiveLayout(): void;
  /** The selected keys that the open section can change. */
  getSelectedKeys(): readonly LayoutKey[];
  clearSelection(): void;

  // 2D and 3D view
  syncKeyboardView(): void;
  setKeyboardView(view: "2d" | "3d", options?: { persistProfile?: boolean; persistAccount?: boolean }): void;
  setRiloSkin(skin: string, options?: { persist?: boolean }): void;
  setSkinSelectOpen(open: boolean): void;
  syncSkinSelect(): void;
  syncRiloLegends(): void;
  handlePhysicalPreviewKey(event: KeyboardEvent, pressed: boolean): boolean;

  // Live depth
  syncLiveTriggerTest(): Promise<unknown>;
  stopLiveTriggerTest(): Promise<unknown>;
  clearLiveDepths(): void;

  // Trigger settings
  /** Takes over the travel step of the keyboard that was read. */
  ingestTriggerConfig(config: Answer<"getTriggerConfig">): void;
  ingestTriggerData(data: Answer<"readTriggerData">): void;
  /** The travel step that a keyboard of this model is expected to have. */
  applyTriggerScaleForLayout(modelKey: string): void;
  updateTriggerReadout(): void;

  // Performance
  renderPerformanceControls(): void;
  renderAxisControls(): void;
  renderAxisBars(): void;
  renderCalibrationStatus(): void;

  // Key map
  /** One layer as the keyboard holds it, slot by slot. */
  readFirmwareKeyMap(
    layer: KeyLayer,
    options?: { includeFixedFn?: boolean },
  ): Promise<NonNullable<Answer<"getLayoutKey">>>;
  ingestKeyMap(data: Answer<"getLayoutKey">, layer: KeyLayer): void;
  ingestFnKeyData(data: Answer<"getFnKey">): void;
  repairEmptyDt61FnLayer(fnLayer: Answer<"getLayoutKey">): Promise<boolean>;
  repairDt61PhysicalFnBinding(defaultLayer: Answer<"getLayoutKey">): Promise<boolean>;
  refreshKeySelects(): void;
  renderKeyGroups(): void;

  // Macros and advanced keys
  ingestMacroData(data: Answer<"initMacroValue">): void;
  renderMacroModes(): void;
  renderMacroSummary(): void;
  renderAdvancedSummary(): void;
  renderAdvancedRemapAvailability(): void;

  // SOCD and Game Lock
  renderSocdModes(): void;
  renderSocdSummary(): void;
  renderWinLockControls(): void;
  syncGameLockActivationPolling(): void;
  updateGameLockActivationFromInfo(info: Pick<DeviceInfo, "lockKeyEnable">): void;

  // Lighting
  ingestLighting(data: Answer<"getLighting">): void;
  ingestKeyColors(data: Answer<"initCustomLightValue">): void;
  renderLightingPresets(): void;
  renderLightingControls(): void;
  renderLightingLayerControls(): void;
}
