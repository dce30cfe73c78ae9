/*
 * Builds the configs of the R PRO keyboards from a table with one row for each size. What differs
 * between the sizes is in the row, and everything else is written once in the function that turns
 * a row into a config. Adding a row is enough to add a size if its model files follow the same
 * naming.
 */
import type { BuilderOptions, KeyboardModelConfig, ModelConfigs } from "./model-config";

interface Size {
  readonly layoutName: string;
  readonly label: string;
  /**
   * Part of the file names: 87 gives r87-pro-black.glb and r87-pro-white.glb.
   */
  readonly size: 61 | 87 | 100;
  /**
   * The order matters, not the numbers in the names: for the 100 size, black is Keycaps_GRP008 and
   * white is Keycaps_GRP007.
   */
  readonly groups: readonly [black: string, white: string];
  readonly keycaps: RegExp;
  /** The case node that limits the light. The white model's node has the same name with "001" at the end. */
  readonly clip: string;
  readonly brightnessMax: number;
  readonly viewFitScale: number;
  /**
   * Node of the accent light. Without it, the config has no accentLight, but modelConfigForSkin
   * still gives the white finish an empty object. Test for objectName, not for the object.
   */
  readonly lens?: string;
}

const SIZES: readonly Size[] = [
  {
    layoutName: "VO61RPRO",
    label: "VO61R PRO",
    size: 61,
    groups: ["R61Pro_Black_GRP", "R61Pro_White_GRP"],
    keycaps: /^R61-KEY-/,
    clip: "R61-CASE-BOTTOM",
    brightnessMax: 120,
    viewFitScale: 1,
  },
  {
    layoutName: "OV87RPRO",
    label: "OV87R PRO",
    size: 87,
    groups: ["Keycaps_GRP005", "Keycaps_GRP006"],
    keycaps: /^ORG-/,
    clip: "R87-CASE-TOP",
    brightnessMax: 200,
    viewFitScale: 1,
    lens: "R87-LOGO-LENS",
  },
  {
    layoutName: "OV100RPRO",
    label: "OV100R PRO",
    size: 100,
    groups: ["Keycaps_GRP008", "Keycaps_GRP007"],
    keycaps: /^ORG-/,
    clip: "Case_Top_GEO",
    brightnessMax: 200,
    viewFitScale: 1.28,
  },
];

export function createRProModelConfigs(options: BuilderOptions = {}): ModelConfigs {
  return Object.fromEntries(SIZES.map((size) => [size.layoutName, config(size, options)]));
}

function config(
  { layoutName, label, size, groups, keycaps, clip, brightnessMax, viewFitScale, lens }: Size,
  { rgbVisualStyle }: BuilderOptions,
): KeyboardModelConfig {
  // Fields after a spread win, so bloomIntensity is 0 here although the shared style has 0.4.
  // Spreading an undefined lens or style adds nothing. The black finish has no model because the
  // config itself already describes the black file. The white one lists only what differs, so
  // R87-CASE-TOP becomes R87-CASE-TOP001 and the other light values stay.
  return {
    layoutName,
    label,
    modelName: layoutName,
    modelUrl: `./assets/models/r-pro/r${size}-pro-black.glb`,
    keycapGroupName: groups[0],
    keycapObjectPattern: keycaps,
    mapKeysByPosition: true,
    defaultSkin: "black",
    render: {
      toneMappingExposure: 0.95,
      maxPixelRatio: 1.75,
      viewFitScale,
      hemisphereIntensity: 1.34,
      softboxIntensity: 3.5,
      frontFillIntensity: 1.28,
      keyLightIntensity: 1.2,
      rimLightIntensity: 0.82,
    },
    rgb: {
      ...rgbVisualStyle,
      bloomIntensity: 0,
      opacityScale: 2.15,
      colorIntensity: 3.3,
      scaleX: 1.15,
      scaleY: 1.05,
      heightRatio: 0.24,
      lift: -0.0007,
      clipObjectName: clip,
      clipInset: 0.0015,
      clipBelowTop: 0.004,
      effectProfile: "ov75-pro-v2",
      brightnessMax,
      brightnessFloor: 0,
      brightnessCeiling: 0.88,
      reactiveModes: [14, 20],
    },
    authoredLegends: {
      objectNamePattern: /^RPro-Legend/,
      materialNamePattern: /^Keycaps_Emission/,
      screenSpacePrimaryLabels: false,
      offColors: { black: 0xaeb6c5, white: 0x515765 },
      colorIntensity: 1.3,
      minimumOpacity: 0.08,
      boundsPadding: 0.002,
      maxDistance: 0.017,
    },
    keycapDecalUvBounds: { materialNamePattern: /Keycap_OV_DECAL/, min: [0.12, 0.18], max: [0.88, 0.92] },
    ...(lens && {
      isolatedMaterialNames: { [lens]: "RProTriangleDiffuser" },
      accentLight: { objectName: lens, followKeyboard: false, bloom: false, emissiveIntensity: 2.25 },
    }),
    skins: {
      black: { id: "black", label: "Black" },
      white: {
        id: "white",
        label: "White",
        light: true,
        model: {
          url: `./assets/models/r-pro/r${size}-pro-white.glb`,
          keycapGroupName: groups[1],
          rgb: { clipObjectName: `${clip}001` },
          ...(lens && {
            isolatedMaterialNames: { [`${lens}001`]: "RProTriangleDiffuser" },
            accentLight: { objectName: `${lens}001` },
          }),
        },
      },
    },
  };
}
