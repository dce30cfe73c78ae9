/*
 * Tells the 3D view which meshes of this mouse light up and where its buttons are. The wheel
 * consists of whole meshes. The other six controls are boxes on three shared meshes, two on each,
 * so a point is assigned by its position and, for the side buttons, by a surface that faces the
 * thumb.
 */
import { frozen } from "../frozen";
import {
  blackAndWhite,
  type MouseViewerConfig,
  SHARED_VIEWER_FIELDS,
  THUMB_SIDE,
  TOP_AND_SIDE,
  UP,
} from "./viewer-config";

/**
 * The main buttons' boxes leave a gap from x = -0.0001 to 0.0001, so the line between them belongs
 * to neither. The DPI boxes meet at z = -0.0095 and the side boxes at z = 0.0045. On such a shared
 * face the smaller box wins, which is the DPI down button and the back button. Moving one of these
 * limits means moving its neighbor's too, or a gap or an overlap appears.
 */
export const TORMAK_V2_VIEWER_CONFIG: MouseViewerConfig = frozen({
  id: "tormak-v2",
  label: "OV TORMAK V2",
  defaultSkin: "black",
  models: blackAndWhite("tormak-v2"),
  ...SHARED_VIEWER_FIELDS,
  views: TOP_AND_SIDE,
  rgb: {
    emitters: ["CASE_BACK_RGB", "CASE_EDGE_BACK_RGB", "LED_FRONT_SIDE_RGB", "WHEEL_RGB"],
    // Two of these names are also the beginnings of emitters' names. Emitters are matched first.
    diffusers: ["CASE_EDGE_BACK", "LED_FRONT_SIDE", "WHEEL_MT"],
  },
  controls: {
    left: {
      label: "Left click",
      region: { mesh: "CLICKS_BJ", min: [-0.04, 0, -0.08], max: [-0.0001, 0.06, 0.02] },
      anchor: [-0.017, 0.035, -0.035],
      normal: UP,
      view: "top",
    },
    right: {
      label: "Right click",
      region: { mesh: "CLICKS_BJ", min: [0.0001, 0, -0.08], max: [0.04, 0.06, 0.02] },
      anchor: [0.016, 0.035, -0.035],
      normal: UP,
      view: "top",
    },
    wheel: {
      label: "Scroll wheel",
      meshPrefixes: ["WHEEL_RUBBER", "WHEEL_MT", "WHEEL_RGB"],
      normal: UP,
      view: "top",
    },
    "dpi-up": {
      label: "DPI up button",
      region: { mesh: "CASE_BUTTONS_TOP", min: [-0.01, 0, -0.03], max: [0.008, 0.06, -0.0095] },
      anchor: [0.0005, 0.04, -0.018],
      normal: UP,
      view: "top",
    },
    "dpi-down": {
      label: "DPI down button",
      region: { mesh: "CASE_BUTTONS_TOP", min: [-0.01, 0, -0.0095], max: [0.008, 0.06, 0.003] },
      anchor: [0.0005, 0.04, -0.003],
      normal: UP,
      view: "top",
    },
    forward: {
      label: "Forward side button",
      region: {
        mesh: "BUTTONS_SIDE",
        min: [-0.04, 0.024, -0.03],
        max: [-0.015, 0.04, 0.0045],
        facing: THUMB_SIDE,
      },
      anchor: [-0.032, 0.029, -0.006],
      normal: THUMB_SIDE,
      view: "side",
    },
    back: {
      label: "Back side button",
      region: {
        mesh: "BUTTONS_SIDE",
        min: [-0.04, 0.024, 0.0045],
        max: [-0.015, 0.04, 0.03],
        facing: THUMB_SIDE,
      },
      anchor: [-0.032, 0.029, 0.015],
      normal: THUMB_SIDE,
      view: "side",
    },
  },
});
