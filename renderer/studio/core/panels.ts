import type { LayoutKey } from "../../registry/key-records";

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
  syncRiloLegends(): void;
  handlePhysicalPreviewKey(event: KeyboardEvent, pressed: boolean): boolean;

  // Live depth
  syncLiveTriggerTest(): Promise<unknown>;
  stopLiveTriggerTest(): Promise<unknown>;
  clearLiveDepths(): void;

  syncGameLockActivationPolling(): void;
}
