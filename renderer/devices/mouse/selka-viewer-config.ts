/*
 * Describes to the 3D viewer where each control of the mouse sits and from which side to show it.
 * Left and right click have no mesh of their own, so a box cuts them out of the shell; the other
 * controls are found by mesh name. The keys of `controls` are the names that the buttons of
 * `SELKA_SPEC` refer to, and `wheel` serves three of them.
 */
import { frozen } from "../frozen";
import {
  ALL_SIDES,
  blackAndWhite,
  DOWN,
  type MouseViewerConfig,
  SHARED_VIEWER_FIELDS,
  THUMB_SIDE,
  UP,
} from "./viewer-config";

/**
 * Both side buttons match this prefix, so only `pick` tells them apart.
 */
const SIDE_BUTTONS = ["SIDE-KEY"];

export const SELKA_VIEWER_CONFIG: MouseViewerConfig = frozen({
  id: "selka",
  label: "OV SELKA",
  defaultSkin: "white",
  models: blackAndWhite("selka"),
  ...SHARED_VIEWER_FIELDS,
  views: ALL_SIDES,
  // The main buttons are part of the shell.
  shellMeshPrefix: "SHELL-MAIN",
  controls: {
    left: {
      label: "Left click",
      region: { min: [-0.04, 0.004, -0.07], max: [-0.0028, 0.06, -0.0058] },
      anchor: [-0.016, 0.03, -0.034],
      normal: UP,
      view: "top",
    },
    right: {
      label: "Right click",
      region: { min: [0.0028, 0.004, -0.07], max: [0.04, 0.06, -0.0058] },
      anchor: [0.016, 0.03, -0.034],
      normal: UP,
      view: "top",
    },
    wheel: {
      label: "Scroll wheel",
      meshPrefixes: ["198-PIQUAN", "310-LUNZHOU"],
      normal: UP,
      view: "top",
    },
    dpi: {
      label: "DPI button",
      meshPrefixes: ["1-5_8_6_5_4"],
      // The middle of the button's cap. The part extends further into the shell.
      anchor: [0.015, 0.001, -0.0064],
      normal: DOWN,
      view: "bottom",
    },
    forward: {
      label: "Forward side button",
      meshPrefixes: SIDE_BUTTONS,
      pick: "front",
      normal: THUMB_SIDE,
      view: "side",
    },
    back: {
      label: "Back side button",
      meshPrefixes: SIDE_BUTTONS,
      pick: "rear",
      normal: THUMB_SIDE,
      view: "side",
    },
  },
});
