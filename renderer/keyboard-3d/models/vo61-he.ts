/*
 * Holds the settings of two 61-size keyboards, one plastic and one aluminum, as plain data that is
 * evaluated on import. Each has one model file, and its finishes only swap textures and change
 * materials, so modelConfigForSkin returns these configs unchanged. The keys under textures,
 * materials and refraction are names of materials in the model file, not descriptions: the white
 * finish recolors materials with "Black" in their names. A finish should set the same materials as
 * its sibling, so that neither depends on what the other one left behind.
 */
import type { KeyboardModelConfig, MaterialOverride, Underglow } from "./model-config";
import { IMPROVED_RGB_VISUAL_STYLE } from "./rgb-visual-style";

/**
 * The query is part of the address under which browsers cache the picture. If the picture is
 * replaced under the same file name, a new value makes browsers load it again instead of showing
 * the cached one. Each picture has its own value, so one can change without the others.
 */
const VO61_PL_BLACK_KEYCAP_TEXTURE = "./vo61he-pl/skins/black-keycaps.webp?v=ostrel-2";
const VO61_PL_WHITE_KEYCAP_TEXTURE = "./vo61he-pl/skins/white-keycaps.webp?v=ostrel-2";
/**
 * Used by both finishes, so a change to this picture shows on the black and on the white keyboard.
 */
const VO61_PL_ORANGE_KEYCAP_TEXTURE = "./vo61he-pl/skins/orange-keycaps.webp?v=ostrel-3";

/**
 * Shared by the plastic and the aluminum keyboard, so a change here affects both. The clip node
 * isn't included, because the cases have different node names and each config adds its own. The
 * plastic one also dims the keys at or above 0.18 of the board's height to 0.62 of the intensity,
 * which the aluminum one doesn't do.
 */
const RGB_61: Underglow = {
  ...IMPROVED_RGB_VISUAL_STYLE,
  opacityScale: 2.04,
  colorIntensity: 3,
  scaleX: 1.16,
  scaleY: 1.06,
  heightRatio: 0.28,
  lift: -0.0009,
  clipInset: 0.0015,
  clipBelowTop: 0.005,
};

/**
 * Spread first into each translucent keycap material, which then adds its own opacity, from 0.66
 * to 0.86. Without transparent, three.js would ignore that opacity and draw the caps solid.
 * Without depth writing, a cap that is drawn first doesn't hide caps and lights that are drawn
 * later behind it. An alphaTest of 0 discards no pixels, whereas a limit of 0.7 would remove a cap
 * with an opacity of 0.66 completely.
 */
const TRANSLUCENT: MaterialOverride = { transparent: true, alphaTest: 0, depthWrite: false };

/** The plastic 61-size Hall-effect keyboard, with translucent keycaps. */
export const VO61_PL_CONFIG: KeyboardModelConfig = {
  layoutName: "DT61USQMHMHEPLRGB",
  label: "VO61HE-PL",
  modelName: "VO61HE_PL",
  modelUrl: "./vo61he-pl/vo61he-pl-optimized.glb",
  keycapGroupName: "Keycaps_GRP",
  defaultSkin: "black",
  render: {
    toneMappingExposure: 1.14,
    hemisphereIntensity: 1.38,
    softboxIntensity: 5.25,
    frontFillIntensity: 1.36,
    keyLightIntensity: 1.28,
    rimLightIntensity: 0.86,
  },
  rgb: {
    ...RGB_61,
    clipObjectName: "Frame_Top_GRP",
    topRowThreshold: 0.18,
    topRowIntensityScale: 0.62,
    measuredEffects: true,
  },
  interiorLiner: {
    referenceObjectName: "DT61-BOTTOM-CASE_60",
    visibleSkins: ["white"],
    color: 0x020304,
    insetX: 0.006,
    insetZ: 0.006,
    liftAboveTop: 0.00035,
  },
  refraction: {
    materials: {
      "Keycap Translucent Matte Black": {
        refractionRatio: 0.98,
        reflectivity: 0.84,
        shininess: 86,
        specular: 0xd9e2ec,
      },
      "Keycap Translucent Glossy Black": {
        refractionRatio: 0.985,
        reflectivity: 0.92,
        shininess: 132,
        specular: 0xf0f5fa,
      },
      "Keycap Translucent Matte Orange": {
        refractionRatio: 0.98,
        reflectivity: 0.86,
        shininess: 94,
        specular: 0xffd2ad,
      },
      "Keycap Translucent Glossy Orange": {
        refractionRatio: 0.985,
        reflectivity: 0.94,
        shininess: 144,
        specular: 0xffead8,
      },
    },
  },
  skins: {
    black: {
      id: "black",
      label: "Ostrel Black",
      textures: keycapTextures(VO61_PL_BLACK_KEYCAP_TEXTURE),
      materials: {
        Legend: { color: 0x9aa0a8 },
        "Case Plastic Matte Black": {
          color: 0x07080a,
          opacity: 1,
          transparent: false,
          roughness: 0.78,
          metalness: 0.02,
          envMapIntensity: 0.05,
        },
        "Keycap Translucent Matte Black": {
          ...TRANSLUCENT,
          color: 0x555c67,
          opacity: 0.7,
          roughness: 0.72,
          metalness: 0.03,
          envMapIntensity: 0.24,
          emissive: 0x050505,
          emissiveIntensity: 0.03,
        },
        "Keycap Translucent Glossy Black": {
          ...TRANSLUCENT,
          color: 0x414750,
          opacity: 0.66,
          roughness: 0.62,
          metalness: 0.03,
          envMapIntensity: 0.28,
          emissive: 0x050505,
          emissiveIntensity: 0.025,
        },
        "Keycap Translucent Matte Orange": {
          ...TRANSLUCENT,
          color: 0xffffff,
          opacity: 0.82,
          roughness: 0.68,
          metalness: 0.02,
          envMapIntensity: 0.22,
        },
        "Keycap Translucent Glossy Orange": {
          ...TRANSLUCENT,
          color: 0xffffff,
          opacity: 0.78,
          roughness: 0.58,
          metalness: 0.02,
          envMapIntensity: 0.26,
        },
      },
    },
    white: {
      id: "white",
      label: "Ostrel White",
      light: true,
      textures: keycapTextures(VO61_PL_WHITE_KEYCAP_TEXTURE),
      materials: {
        Legend: { color: 0x14171b },
        "Case Plastic Matte Black": {
          color: 0xbfbeba,
          opacity: 1,
          transparent: false,
          roughness: 0.72,
          metalness: 0.02,
          envMapIntensity: 0.08,
        },
        "Keycap Translucent Matte Black": {
          ...TRANSLUCENT,
          color: 0xf8fbff,
          opacity: 0.78,
          roughness: 0.76,
          metalness: 0.02,
          envMapIntensity: 0.3,
          emissive: 0x000000,
          emissiveIntensity: 0,
        },
        "Keycap Translucent Glossy Black": {
          ...TRANSLUCENT,
          color: 0xffffff,
          opacity: 0.74,
          roughness: 0.66,
          metalness: 0.02,
          envMapIntensity: 0.34,
          emissive: 0xffffff,
          emissiveIntensity: 0.5,
        },
        "Keycap Translucent Matte Orange": {
          ...TRANSLUCENT,
          color: 0xffffff,
          opacity: 0.86,
          roughness: 0.7,
          metalness: 0.02,
          envMapIntensity: 0.26,
        },
        "Keycap Translucent Glossy Orange": {
          ...TRANSLUCENT,
          color: 0xffffff,
          opacity: 0.82,
          roughness: 0.6,
          metalness: 0.02,
          envMapIntensity: 0.3,
        },
      },
    },
  },
};

/**
 * Runs while VO61_PL_CONFIG above is being evaluated. That works because function declarations are
 * hoisted; an arrow function in a constant at this place would throw an error on import. For the
 * same reason, the texture constants must stay above the config.
 */
function keycapTextures(plain: string): Readonly<Record<string, string>> {
  // Matte and glossy parts share a picture and differ only in their material settings. The
  // argument replaces just the plain caps: for the white finish, the two "Black" materials get
  // white-keycaps.webp, while the two "Orange" ones keep the orange picture. Their color is white
  // in both finishes, which leaves the picture's own colors unchanged. The names must match those
  // in the finishes' materials exactly.
  return {
    "Keycap Translucent Matte Black": plain,
    "Keycap Translucent Glossy Black": plain,
    "Keycap Translucent Matte Orange": VO61_PL_ORANGE_KEYCAP_TEXTURE,
    "Keycap Translucent Glossy Orange": VO61_PL_ORANGE_KEYCAP_TEXTURE,
  };
}

/** The aluminum 61-size Hall-effect keyboard. */
export const VO61_AL_CONFIG: KeyboardModelConfig = {
  layoutName: "DT61USQMHMHEARGB",
  label: "VO61HE-AL",
  modelName: "VO61HE_AL",
  modelUrl: "./vo61he-al/vo61he-al-optimized.glb",
  keycapGroupName: "Keycaps_GRP",
  defaultSkin: "dusmere",
  render: {
    toneMappingExposure: 1.16,
    hemisphereIntensity: 1.42,
    softboxIntensity: 5.4,
    frontFillIntensity: 1.42,
    keyLightIntensity: 1.36,
    rimLightIntensity: 0.92,
  },
  rgb: { ...RGB_61, clipObjectName: "Case_Aluminium" },
  skins: {
    dusmere: {
      id: "dusmere",
      label: "DUSMERE",
      textures: {
        "A Black Keycaps": "./vo61he-al/skins/dusmere-keycaps.webp",
        Strap_Nylon_White: "./vo61he-al/skins/dusmere-strap.webp",
      },
      materials: {
        "A Black Keycaps": {
          color: 0xffffff,
          opacity: 1,
          transparent: false,
          roughness: 0.36,
          metalness: 0.05,
          envMapIntensity: 0.16,
          emissive: 0x080706,
          emissiveIntensity: 0.06,
        },
        "Black Plastic Rough Smooth": {
          color: 0x08090a,
          roughness: 0.86,
          metalness: 0.02,
          envMapIntensity: 0.03,
        },
        Frame_Aluminium_Black: { color: 0x222429, roughness: 0.36, metalness: 0.9 },
        "Strap_Patch.002": { color: 0x0a0a0a, roughness: 0.78, metalness: 0.02 },
        "Strap_Bolt.002": { color: 0x1f2023, roughness: 0.34, metalness: 0.62 },
      },
    },
    pellam: {
      id: "pellam",
      label: "PELLAM",
      light: true,
      textures: {
        "A Black Keycaps": "./vo61he-al/skins/pellam-keycaps.webp",
        Strap_Nylon_White: "./vo61he-al/skins/pellam-strap.webp",
      },
      materials: {
        "A Black Keycaps": {
          color: 0xffffff,
          opacity: 1,
          transparent: false,
          roughness: 0.23,
          metalness: 0.04,
          envMapIntensity: 0.18,
          emissive: 0x000000,
          emissiveIntensity: 0,
        },
        "Black Plastic Rough Smooth": {
          color: 0xfffcf4,
          roughness: 0.76,
          metalness: 0.02,
          envMapIntensity: 0.06,
        },
        Frame_Aluminium_Black: { color: 0xd6d1c6, roughness: 0.3, metalness: 0.6 },
        "Strap_Patch.002": { color: 0xfffbf2, roughness: 0.7, metalness: 0.02 },
        "Strap_Bolt.002": { color: 0xbfc0bd, roughness: 0.3, metalness: 0.68 },
      },
    },
  },
};
