import { frozen } from "../frozen";

export const OV_CORDA_MODELS = frozen({
  black: { label: "Black", url: "./assets/models/headset/ov-corda-black.glb" },
  white: { label: "White", url: "./assets/models/headset/ov-corda-white.glb" },
});

/** Camera positions and rotations of the model, in scene units and radians. */
export const OV_CORDA_VIEWS = frozen({
  profile: {
    label: "Profile",
    rotation: { x: -0.14, y: -0.72 },
    cameraDistance: 0.59,
    cameraY: -0.03,
    lookAtY: 0.006,
  },
  controls: {
    label: "Controls",
    rotation: { x: -0.2, y: Math.PI },
    cameraDistance: 0.59,
    cameraY: -0.065,
    lookAtY: 0.025,
  },
});

/** The controls that can be clicked on the model, with the beginnings of their nodes' names. */
export const OV_CORDA_CONTROLS = frozen({
  power: { label: "Power button", meshPrefixes: ["ANJIAN-POW"] },
  "g-button": { label: "G button", meshPrefixes: ["ANJIAN_G"] },
  "mic-switch": { label: "Mic switch", meshPrefixes: ["ANJIAN_L613"] },
  volume: { label: "Volume wheel", meshPrefixes: ["PCBA_ALL_1209_3"] },
  microphone: { label: "Detachable microphone", meshPrefixes: ["MICKE313", "MICZUO313", "MIGUAN313"] },
});

/** The sides that light up during their test tone, with their nodes' names. */
export const OV_CORDA_SIDES = frozen({
  left: ["LID_LEFT", "CUSHION_LEFT"],
  right: ["LID_RIGHT", "CUSHION_RIGHT"],
});

/** Largest extent of the model as drawn, and its offset from the view's axis. */
export const OV_CORDA_MODEL_SCALE = 0.306;
export const OV_CORDA_MODEL_OFFSET_X = -0.018;
