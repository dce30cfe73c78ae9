import type { StudioState } from "../core/state";

/** The state fields that each of these controllers may read and write. */

export const GAMEPAD_STATE_KEYS = [
  "connected",
  "deviceInfo",
  "gamepadBusy",
  "gamepadMessage",
  "gamepadMode",
  "gamepadModeChoosing",
  "gamepadOverlay",
  "gamepadPresets",
  "gamepadReconnectTimer",
  "gamepadTransition",
  "keyMaps",
  "layer",
  "layout",
  "layoutName",
  "manager",
  "pendingKey",
] as const satisfies (keyof StudioState)[];
