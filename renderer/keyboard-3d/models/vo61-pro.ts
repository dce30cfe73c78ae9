/*
 * Builds the viewer settings for one keyboard under two layout names, one for each firmware. Both
 * entries come from the same function, so they share the lighting, label and finishes, and differ
 * only in layout name, effect profile and mode numbers. The caller's RGB profile is the base over
 * which this keyboard's own values are laid. The finishes refer to objects and materials by name,
 * so apart from one name that is assigned after loading, these strings must match the names in the
 * model files exactly.
 */
import type {
  BuilderOptions,
  KeyboardModelConfig,
  KeyboardSkin,
  MaterialOverride,
  ModelConfigs,
  Underglow,
} from "./model-config";

/** The keyboard on VIA firmware. */
export const VO61_PRO_LAYOUT_NAME = "VO61PRO";
/** The same keyboard on factory firmware. */
export const VO61_PRO_FACTORY_LAYOUT_NAME = "VO61PROFACTORY";

const YELLOW_REFRACTION = Object.freeze({
  refractionRatio: 0.985,
  reflectivity: 0.62,
  shininess: 96,
  specular: 0xffc93d,
});
const MATTE_REFRACTION = Object.freeze({
  refractionRatio: 0.98,
  reflectivity: 0.84,
  shininess: 86,
  specular: 0xd9e2ec,
});

/**
 * This name links three places: the isolation table gives it to the copied materials, and the
 * finish's colors and its refraction profile are then looked up by it. The link holds for meshes
 * with one material, because copies of several materials get a number after the name.
 */
const LARKHEN_WASD = "VO61PRO_Larkhen_Translucent_WASD";
/** The W, A, S and D keycaps. */
const LARKHEN_WASD_MATERIAL_ISOLATION = Object.freeze({
  Keycap_Embrin078: LARKHEN_WASD,
  Keycap_Embrin091: LARKHEN_WASD,
  Keycap_Embrin092: LARKHEN_WASD,
  Keycap_Embrin093: LARKHEN_WASD,
});

export function createVo61ProModelConfigs({ rgbVisualStyle }: BuilderOptions = {}): ModelConfigs {
  // The parameter defaults to an empty object, so a call without options also ends in this message
  // and not in a destructuring error.
  if (!rgbVisualStyle) throw new Error("VO61 Pro viewer config requires an RGB visual profile.");
  return {
    [VO61_PRO_LAYOUT_NAME]: vo61ProConfig(VO61_PRO_LAYOUT_NAME, rgbVisualStyle),
    [VO61_PRO_FACTORY_LAYOUT_NAME]: vo61ProConfig(VO61_PRO_FACTORY_LAYOUT_NAME, rgbVisualStyle),
  };
}

/** Returns the config. The model file, keycap group and light depend on the finish, because each has its own model. */
function vo61ProConfig(layoutName: string, rgbVisualStyle: Underglow): KeyboardModelConfig {
  // Any name other than the VIA one gets the factory values. For example, "VO61PROFACTORY" gives
  // the reactive modes 14 and 20 and the breathing mode 2.
  const via = layoutName === VO61_PRO_LAYOUT_NAME;
  return {
    layoutName,
    label: "VO61 Pro",
    modelName: "VO61_PRO",
    defaultSkin: "embrin",
    render: {
      toneMappingExposure: 1.12,
      hemisphereIntensity: 1.34,
      softboxIntensity: 5.05,
      frontFillIntensity: 1.32,
      keyLightIntensity: 1.24,
      rimLightIntensity: 0.82,
    },
    rgb: {
      ...rgbVisualStyle,
      opacityScale: 2.04,
      colorIntensity: 3,
      scaleX: 1.16,
      scaleY: 1.06,
      heightRatio: 0.28,
      lift: -0.0009,
      clipInset: 0.0015,
      clipBelowTop: 0.005,
      effectProfile: via ? "vo61-pro-via" : "vo61-pro-factory",
      reactiveModes: via ? [31, 32, 33, 34, 35, 36, 37, 38, 39, 40, 41] : [14, 20],
      liveStaticModes: [4, 253],
      liveColorOpacity: 1,
      liveColorGamma: 0.28,
      liveColorSmoothingMs: 180, // slightly less than the 200 ms between two samples
    },
    accentLight: {
      emissiveIntensity: 2.5,
      bloomOpacity: 0.38,
      bloomScaleX: 2.6,
      bloomScaleY: 1.14,
      lift: 0.00045,
      breathingModes: [via ? 4 : 2],
    },
    skins: { embrin: embrinSkin(), larkhen: larkhenSkin() },
  };
}

function embrinSkin(): KeyboardSkin {
  // The later fields replace those of the helper, so the environment intensity is 0.16 and not
  // 0.3. Both keycap materials share this one object, and a change to it affects both.
  const yellow: MaterialOverride = {
    ...translucentMaterial(0xffc400, { opacity: 0.82, roughness: 0.6 }),
    envMapIntensity: 0.16,
    emissive: 0x493400,
    emissiveIntensity: 0.1,
  };
  return {
    id: "embrin",
    label: "Embrin",
    materials: { Embrin_SLASH_Translucent_Keycap: yellow, Embrin_WIN_Translucent_Keycap: yellow },
    model: {
      url: "./assets/models/pro/vo61-pro-embrin.glb",
      modelName: "VO61_PRO_Embrin",
      keycapGroupName: "Keycaps_Embrin_GRP",
      accentLight: { objectName: "Case_Translucent_Line" },
      rgb: { clipObjectName: "Case_Embrin_Top" },
      refraction: {
        materials: {
          Embrin_SLASH_Translucent_Keycap: YELLOW_REFRACTION,
          Embrin_WIN_Translucent_Keycap: YELLOW_REFRACTION,
        },
      },
    },
  };
}

/**
 * The object names here end in 001, unlike those of the other finish, so the two sets can't be
 * swapped. The color decides how the case looks, not the material's name: 0x050608 is almost
 * black.
 */
function larkhenSkin(): KeyboardSkin {
  return {
    id: "larkhen",
    label: "Larkhen",
    light: true,
    materials: {
      "Case Plastic White Larkhen": {
        color: 0x050608,
        opacity: 1,
        transparent: false,
        roughness: 0.84,
        metalness: 0.02,
        envMapIntensity: 0.06,
      },
      [LARKHEN_WASD]: translucentMaterial(0x7bdcf6, { opacity: 0.7, roughness: 0.66 }),
    },
    model: {
      url: "./assets/models/pro/vo61-pro-larkhen.glb",
      modelName: "VO61_PRO_Larkhen",
      keycapGroupName: "Keycaps_Embrin_GRP001",
      isolatedMaterialNames: LARKHEN_WASD_MATERIAL_ISOLATION,
      accentLight: { objectName: "Case_Translucent_Line001" },
      rgb: { clipObjectName: "Case_Embrin_Top001" },
      interiorLiner: {
        name: "VO61PRO_Larkhen_Interior_Liner",
        referenceObjectName: "Case_Embrin_Top001",
        visibleSkins: ["larkhen"],
        color: 0x020304,
        insetX: 0.0065,
        insetZ: 0.0065,
        liftAboveTop: 0,
        dropBelowTop: 0.006,
      },
      refraction: { materials: { [LARKHEN_WASD]: MATTE_REFRACTION } },
    },
  };
}

/**
 * Depth is tested but not written, so a keycap is hidden by what is in front of it, but doesn't
 * itself hide transparent surfaces that are drawn later. Without a second argument, opacity is
 * 0.72 and roughness 0.64.
 */
function translucentMaterial(color: number, { opacity = 0.72, roughness = 0.64 } = {}): MaterialOverride {
  return {
    color,
    opacity,
    transparent: true,
    alphaTest: 0,
    depthTest: true,
    depthWrite: false,
    roughness,
    metalness: 0.02,
    envMapIntensity: 0.3,
    emissive: 0x000000,
    emissiveIntensity: 0,
  };
}
