import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { KeyMapUpdate } from "./keys";

/**
 * A change of the keyboard's USB mode. It survives the keyboard's disconnect, but not a reload of the page.
 */
export interface GamepadTransition {
  mode: GamepadMode;
  applyPreset: boolean;
  /** Changes to write when the keyboard is back, to the layer that was edited when the mode change began. */
  updates: readonly KeyMapUpdate[];
  layer: KeyLayer;
  persist: boolean;
  standard: boolean;
  /** Milliseconds since the epoch */
  expiresAt: number;
  reconnectAttempts?: number;
  /** True if a firmware update waits for the result. */
  firmwareFinalize?: boolean;
}

export type GamepadOverlayPhase = "" | "switching" | "reconnecting" | "approve" | "preset" | "done" | "error";

export interface GamepadState {
  gamepadMode: GamepadMode;
  gamepadBusy: boolean;
  gamepadMessage: string;
  gamepadTransition: GamepadTransition | null;
  gamepadReconnectTimer: ReturnType<typeof setTimeout> | null;
  gamepadModeChoosing: boolean;
  /** Target codes by layout index: the last bindings applied in each mode. */
  gamepadPresets: { xbox: Map<number, string>; classical: Map<number, string> };
  gamepadOverlay: { phase: GamepadOverlayPhase; mode: GamepadMode | "" };
}

export function gamepadState(): GamepadState {
  return {
    gamepadMode: "disabled",
    gamepadBusy: false,
    gamepadMessage: "",
    gamepadTransition: null,
    gamepadReconnectTimer: null,
    gamepadModeChoosing: false,
    gamepadPresets: { xbox: new Map(), classical: new Map() },
    gamepadOverlay: { phase: "", mode: "" },
  };
}
