/*
 * Builds the configs of the three R-series keyboards from shared settings and a few helpers. Two
 * of them have a single model file, whose materials are changed for each finish. The 87 size has a
 * file for each finish instead, so its finishes carry a model and no materials. The light and the
 * dark panel inside the case are made by the same helpers for all three, with the names of each
 * model's own nodes.
 */
import type {
  AuthoredLegends,
  BuilderOptions,
  InteriorLiner,
  KeyboardModelConfig,
  ModelConfigs,
  RenderProfile,
  Underglow,
} from "./model-config";

const R_SERIES_RENDER_PROFILE: RenderProfile = Object.freeze({
  toneMappingExposure: 1.1,
  maxPixelRatio: 1.5,
  hemisphereIntensity: 1.34,
  softboxIntensity: 5,
  frontFillIntensity: 1.28,
  keyLightIntensity: 1.2,
  rimLightIntensity: 0.82,
});

/**
 * The pattern accepts both KeyLightPass and KeysLightPass at the start of a name. The freeze is
 * shallow, so offColors itself can still be changed, for all three keyboards at once.
 */
const R_SERIES_AUTHORED_LEGENDS: AuthoredLegends = Object.freeze({
  objectNamePattern: /^Keys?LightPass/,
  screenSpacePrimaryLabels: false,
  offColors: { black: 0x9ba3ad, white: 0x555d67, pink: 0x68545d },
  colorIntensity: 1.3,
  minimumOpacity: 0.055,
  boundsPadding: 0.0018,
  maxDistance: 0.016,
});

/** Names of the materials that a finish changes, which depend on the model file. */
interface Materials {
  /**
   * The color is part of the pair because the two models use slightly different shades for the
   * inside. It is the same in both finishes.
   */
  readonly inside: readonly [name: string, color: number];
  readonly shell: string;
  readonly keycaps: string;
}

export function createRSeriesModelConfigs({ rgbVisualStyle }: BuilderOptions = {}): ModelConfigs {
  const shared = {
    keycapObjectPattern: /^Keycap/,
    defaultSkin: "black",
    render: R_SERIES_RENDER_PROFILE,
    authoredLegends: R_SERIES_AUTHORED_LEGENDS,
  };
  return {
    OVR61: {
      ...shared,
      layoutName: "OVR61",
      label: "OVR61",
      modelName: "OVR61",
      modelUrl: "./assets/models/r-series/ovr61.glb",
      keycapGroupName: "Keycaps_GRP",
      hiddenObjectNames: ["Keycap139"], // covers another keycap
      rgb: rSeriesRgb(rgbVisualStyle, "Case_Top", [12, 13, 14]),
      interiorLiner: blackInterior("Case_Bot", ["black", "white"]),
      skins: blackAndWhite("r61", {
        inside: ["Case Plastic Black.old", 0x030405],
        shell: "White Case",
        keycaps: "PBT Keycap",
      }),
    },
    OVR87: {
      ...shared,
      layoutName: "OVR87",
      label: "OVR87",
      modelName: "OVR87_Black",
      modelUrl: "./assets/models/r-series/ovr87-black.glb",
      keycapGroupName: "Keycaps_GRP001",
      rgb: rSeriesRgb(rgbVisualStyle, "Case_Top001", [10, 11, 12]),
      interiorLiner: blackInterior("Case_Bot001", ["black", "white", "pink"]),
      skins: Object.fromEntries(
        ["Black", "White", "Pink"].map((label) => {
          const id = label.toLowerCase();
          const url = `./assets/models/r-series/ovr87-${id}.glb`;
          // Only the file and the model's name are replaced. All three files must therefore have
          // the same node names, such as Keycaps_GRP001 and Case_Top001. White and pink count as
          // light.
          return [id, { id, label, light: id !== "black", model: { url, modelName: `OVR87_${label}` } }];
        }),
      ),
    },
    OVR100: {
      ...shared,
      layoutName: "OVR100",
      label: "OVR100",
      modelName: "OVR100",
      modelUrl: "./assets/models/r-series/ovr100.glb",
      keycapGroupName: "Keycaps_GRP002",
      render: { ...R_SERIES_RENDER_PROFILE, viewFitScale: 1.14 },
      rgb: rSeriesRgb(rgbVisualStyle, "Case_Top002", [11, 12, 13]),
      interiorLiner: blackInterior("Case_Bot002", ["black", "white"]),
      skins: blackAndWhite("r100", {
        inside: ["Case Plastic Black.001", 0x020304],
        shell: "Case Plastic Black Top",
        keycaps: "PBT Keycap R100",
      }),
    },
  };
}

/** Returns both finishes, which share one model file. The white one has its own textures for the case and keycaps. */
function blackAndWhite(
  files: string,
  { inside: [inside, color], shell, keycaps }: Materials,
): KeyboardModelConfig["skins"] {
  // The keys are the model's material names, so they must be three different names, or a later
  // entry would replace an earlier one. White as the color leaves a texture as it is, since
  // three.js multiplies the two. The finishes therefore differ by their textures and slightly in
  // roughness.
  const colors = (shellRoughness: number, keycapRoughness: number) => ({
    [inside]: { color, roughness: 0.82, metalness: 0 },
    [shell]: { color: 0xffffff, roughness: shellRoughness, metalness: 0 },
    [keycaps]: { color: 0xffffff, roughness: keycapRoughness, metalness: 0 },
  });
  return {
    black: { id: "black", label: "Black", materials: colors(0.68, 0.76) },
    white: {
      id: "white",
      label: "White",
      light: true,
      textures: {
        [shell]: `./assets/models/r-series/skins/${files}-white-case.webp`,
        [keycaps]: `./assets/models/r-series/skins/${files}-white-keycaps.webp`,
      },
      materials: colors(0.7, 0.78),
    },
  };
}

/**
 * The reactive modes are passed in because their numbers depend on the keyboard: 14 is one on the
 * 61 size, but not on the 87 size, which has 10 to 12.
 */
function rSeriesRgb(
  rgbVisualStyle: Underglow | undefined,
  clipObjectName: string,
  reactiveModes: readonly number[],
): Underglow {
  return {
    ...rgbVisualStyle,
    opacityScale: 2.08,
    colorIntensity: 3.1,
    scaleX: 1.15,
    scaleY: 1.05,
    heightRatio: 0.26,
    lift: -0.0008,
    effectProfile: "r-series",
    brightnessFloor: 0,
    brightnessCeiling: 0.88,
    preservePerKeyColor: true,
    reactiveModes,
    clipObjectName,
    clipInset: 0.0015,
    clipBelowTop: 0.004,
  };
}

/**
 * The finishes are listed by id. A new finish gets the panel only if its id is added to the list.
 */
function blackInterior(referenceObjectName: string, visibleSkins: readonly string[]): InteriorLiner {
  return {
    name: "OVR_Interior_Liner",
    referenceObjectName,
    visibleSkins,
    color: 0x010203,
    insetX: 0.006,
    insetZ: 0.006,
    liftAboveTop: 0.00025,
  };
}
