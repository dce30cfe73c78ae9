/*
 * Describes one mouse for the 3D view: its models, its status light and its controls. A control
 * finds its geometry either through a box within a mesh or through prefixes of mesh names.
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
 * Boxes divide meshes that two controls share. The click buttons part at x = 0, with a gap from
 * -0.0001 to 0.0001, and the side buttons meet at z = -0.01: the forward anchor at z = -0.019 lies
 * on one side, the back anchor at -0.0005 on the other. Fields written after the shared ones
 * replace shared fields of the same name, so their order matters.
 */
export const PB318_VIEWER_CONFIG: MouseViewerConfig = frozen({
  id: "garrow-pro",
  label: "OV GARROW PRO",
  defaultSkin: "black",
  models: blackAndWhite("garrow-pro"),
  ...SHARED_VIEWER_FIELDS,
  views: ALL_SIDES,
  // The status light, which shows the DPI stage's color.
  rgb: { emitters: ["BUTTON-SWAP-CLICK"], diffusers: [] },
  controls: {
    left: {
      label: "Left click",
      region: { mesh: "CLICK-BUTTONS", min: [-0.031, 0.012, -0.063], max: [-0.0001, 0.042, 0.015] },
      anchor: [-0.016, 0.04, -0.038],
      normal: UP,
      view: "top",
    },
    right: {
      label: "Right click",
      region: { mesh: "CLICK-BUTTONS", min: [0.0001, 0.012, -0.063], max: [0.031, 0.042, 0.015] },
      anchor: [0.016, 0.04, -0.038],
      normal: UP,
      view: "top",
    },
    wheel: {
      label: "Scroll wheel",
      meshPrefixes: ["WHEEL-RUBBER", "WHEEL-SKL"],
      normal: UP,
      view: "top",
    },
    forward: {
      label: "Forward side button",
      region: {
        mesh: "BUTTONS-SIDE",
        min: [-0.034, 0.006, -0.034],
        max: [-0.02, 0.029, -0.01],
        facing: THUMB_SIDE,
      },
      anchor: [-0.03, 0.022, -0.019],
      normal: THUMB_SIDE,
      view: "side",
    },
    back: {
      label: "Back side button",
      region: {
        mesh: "BUTTONS-SIDE",
        min: [-0.034, 0.006, -0.01],
        max: [-0.02, 0.029, 0.014],
        facing: THUMB_SIDE,
      },
      anchor: [-0.03, 0.0245, -0.0005],
      normal: THUMB_SIDE,
      view: "side",
    },
    dpi: {
      label: "DPI button",
      meshPrefixes: ["DPI-BUTTON"],
      anchor: [-0.0145, 0.0006, -0.0056],
      normal: DOWN,
      view: "bottom",
    },
  },
});
