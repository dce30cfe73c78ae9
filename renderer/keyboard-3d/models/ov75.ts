/*
 * Holds the settings of two 75-size keyboards as plain data, evaluated once on import. Both spread
 * one set of light values and add the case node that limits the light. The finishes of the first
 * keyboard only change materials and textures of a single model file. Those of the second name a
 * file each, so the white one also has to give the names of its own nodes, while values such as
 * the brightness limits are taken over from the config when modelConfigForSkin merges the two.
 */
import type { KeyboardModelConfig, Underglow } from "./model-config";
import { IMPROVED_RGB_VISUAL_STYLE } from "./rgb-visual-style";

/**
 * The shared style has none of the eight fields added here, so nothing in it is overridden. A
 * change here affects both 75-size keyboards. The clip node is left out because it differs: each
 * config has to add its own, and the white PRO V2 finish replaces it once more.
 */
const RGB_75: Underglow = {
  ...IMPROVED_RGB_VISUAL_STYLE,
  opacityScale: 2.2,
  colorIntensity: 3.4,
  scaleX: 1.16,
  scaleY: 1.06,
  heightRatio: 0.24,
  lift: -0.0006,
  clipInset: 0.0015,
  clipBelowTop: 0.005,
};

/** The 75-size Hall-effect keyboard. */
export const OV75_CONFIG: KeyboardModelConfig = {
  layoutName: "VE75VIRADU",
  label: "OV75HE",
  modelName: "OV75HE_Rilo",
  modelUrl: "./ov75-rilo-textured/ov75-rilo-textured-1-v2-optimized.glb",
  keycapGroupName: "Keycaps_Black_GRP",
  knobObjectName: "Knob_Volume",
  knobMaterialName: "Black Knob",
  defaultSkin: "rilo",
  rgb: { ...RGB_75, clipObjectName: "Case_Top_75HE" },
  skins: {
    rilo: {
      id: "rilo",
      label: "Rilo",
      materials: {
        "Black Knob": { color: 0x55585e, roughness: 0.22, metalness: 0.82, envMapIntensity: 0.72 },
      },
    },
    calvane: {
      id: "calvane",
      label: "Calvane",
      light: true,
      textures: {
        Strap_Nylon_Black: "./ov75-rilo-textured/skins/calvane-strap.webp",
        "PBT Keycap Black": "./ov75-rilo-textured/skins/calvane-keycaps.webp",
      },
      materials: {
        "Case Plastic Black": {
          color: 0xc4c4c0,
          opacity: 0.88,
          roughness: 1,
          metalness: 0,
          envMapIntensity: 0.05,
        },
        "Black Knob": { color: 0xc8c8c2, roughness: 0.28, metalness: 0.68 },
      },
    },
  },
};

/**
 * Both PRO V2 finishes use this object, under different material names. The caps are drawn as
 * opaque and write depth, so they hide what is behind them. It has no color, because one value
 * couldn't suit both black and white caps.
 */
const SOLID_KEYCAP = { opacity: 1, transparent: false, alphaTest: 0, depthTest: true, depthWrite: true };
/**
 * Used by both finishes, so the foam stays almost black under the white caps too.
 */
const FOAM = { color: 0x080809, roughness: 0.92, metalness: 0 };
/** Parts under the plate. They are never visible and would only slow down the drawing. */
const INNER_PARTS = ["Pad_1", "Pad_2", "Pad_3", "Pad_4", "Foot_1", "Foot_2", "Battery", "Receiver", "Board"];

/** The 75-size PRO V2 keyboard. */
export const OV75_PRO_V2_CONFIG: KeyboardModelConfig = {
  layoutName: "OV75PROV2",
  label: "OV75 Pro V2",
  modelName: "OV75_PRO_V2",
  modelUrl: "./assets/models/pro/ov75-pro-v2-black.glb",
  keycapGroupName: "Keycaps_GRP003",
  knobObjectName: "Knob_ProV2",
  knobKeyCode: "AudioVolumeMute",
  hiddenObjectNames: INNER_PARTS,
  defaultSkin: "black",
  render: {
    toneMappingExposure: 1.08,
    maxPixelRatio: 1.5,
    hemisphereIntensity: 1.28,
    softboxIntensity: 4.7,
    frontFillIntensity: 1.2,
    keyLightIntensity: 1.12,
    rimLightIntensity: 0.74,
  },
  rgb: {
    ...RGB_75,
    clipObjectName: "Case_Top_ProV2",
    effectProfile: "ov75-pro-v2",
    liveColorOpacity: 1,
    liveColorGamma: 0.28,
    brightnessMax: 85,
    brightnessFloor: 0.05,
    brightnessCeiling: 0.88,
    reactiveModes: [14, 20],
    liveColorSmoothingMs: 100, // the keyboard's colors are sampled at the same interval
  },
  accentLight: {
    objectName: "Lens_Top",
    emissiveIntensity: 2.35,
    bloomOpacity: 0.34,
    bloomScaleX: 3.4,
    bloomScaleY: 1.32,
    lift: 0.0005,
    breathingModes: [3], // 2 is the spectrum, which moves
  },
  skins: {
    black: {
      id: "black",
      label: "Black",
      materials: { "Foam Silicone": FOAM, BLK_Keycap_Dark: SOLID_KEYCAP },
      model: { url: "./assets/models/pro/ov75-pro-v2-black.glb" },
    },
    white: {
      id: "white",
      label: "White",
      light: true,
      materials: {
        "Foam Silicone": FOAM,
        OV75PRO_White_Case_Bot: { color: 0x08090b, roughness: 0.84, metalness: 0.02, envMapIntensity: 0.08 },
        OV75PRO_White_Silver_Knob: {
          color: 0xbcc1c8,
          roughness: 0.24,
          metalness: 0.78,
          envMapIntensity: 0.72,
        },
        WHT_Keycap: SOLID_KEYCAP,
      },
      model: {
        url: "./assets/models/pro/ov75-pro-v2-white.glb",
        keycapGroupName: "Keycaps_GRP004",
        knobObjectName: "Knob_ProV2001",
        hiddenObjectNames: INNER_PARTS.map((name) => `${name}001`),
        isolatedMaterialNames: { Knob_ProV2001: "OV75PRO_White_Silver_Knob" },
        accentLight: { objectName: "Lens_Top001" },
        rgb: { clipObjectName: "Case_Top_ProV2001" },
      },
    },
  },
};
