import { capabilities, type ModelCapabilities } from "./capabilities";
import {
  type FamilyName,
  PERIPHERAL_HEADSET,
  PERIPHERAL_KEYBOARD,
  PERIPHERAL_MOUSE,
  type PeripheralType,
  PRO_KEYBOARD_MODULE,
  R_SERIES_MODULE,
  type SdkRecord,
} from "./families";
import { MICE, type MouseRecord } from "./mice";
import {
  type DeviceFilter,
  DT61_AL_LAYOUT,
  DT61_PL_LAYOUT,
  OV_CORDA_MODEL_KEY,
  OV_CORDA_USB_FILTER,
  OV_PRO_CONFIG_USAGE,
  OV_PRO_CONFIG_USAGE_PAGE,
  OV_PRO_VENDOR_ID,
  OV_R_PRO_RECEIVER_PRODUCT_ID,
  OV75_CONFIG_PRODUCT_ID,
  OV75_PRO_V2_LAYOUT,
  OV75_RILO_LAYOUT,
  OV87_R_PRO_LAYOUT,
  OV87_R_PRO_PRODUCT_ID,
  OV100_R_PRO_LAYOUT,
  OV100_R_PRO_PRODUCT_ID,
  OVR_CONFIG_USAGE,
  OVR_CONFIG_USAGE_PAGE,
  OVR61_LAYOUT,
  OVR87_LAYOUT,
  OVR87_PRODUCT_ID,
  OVR87_VENDOR_ID,
  OVR100_LAYOUT,
  OVR100_LEGACY_CONFIG_USAGE,
  OVR100_LEGACY_CONFIG_USAGE_PAGE,
  OVR100_LEGACY_PRODUCT_ID,
  OVR100_LEGACY_VENDOR_ID,
  OVR100_PRODUCT_ID,
  OVR100_VENDOR_ID,
  OVR100_WEB_PRODUCT_ID,
  OVR100_WEB_VENDOR_ID,
  VO61_PRO_FACTORY_LAYOUT,
  VO61_PRO_FACTORY_PRODUCT_ID,
  VO61_PRO_LAYOUT,
  VO61_PRO_PRODUCT_ID,
  VO61_R_PRO_LAYOUT,
  VO61_R_PRO_PRODUCT_ID,
} from "./usb-identities";

export type Skin = readonly [id: string, label: string];

/** A circuit board. Layouts, firmware images, profiles and the SDK choice use its `modelKey`. */
export interface ModelRecord {
  readonly modelKey: string;
  readonly peripheralType: PeripheralType;
  readonly family: FamilyName;
  readonly capabilities: ModelCapabilities;
  /** Replaces the family's SDK. */
  readonly sdk?: SdkRecord;
  /** Page-relative path. Only keyboards have one. */
  readonly layoutFile?: string;
  readonly displayName: string;
  readonly defaultSkin: string;
  readonly skins: readonly Skin[];
  /** The SDK's name for this board, if it isn't the model key. */
  readonly hardwareLayout?: string;
  /** Product id by which a device gets this model's name if its board isn't recognized. */
  readonly configProductId?: number;
  /** The product that hardware variants share in the device library. Never used for profiles or SDKs. */
  readonly catalogModelKey?: string;
  readonly minimumFirmware?: number;
  /** The reason why this model can't be connected, as shown to the user. */
  readonly connectionUnavailable?: string;
}

const BLACK_WHITE: readonly Skin[] = [
  ["black", "Black"],
  ["white", "White"],
];
const PRO_61_SKINS: readonly Skin[] = [
  ["embrin", "Embrin"],
  ["larkhen", "Larkhen"],
];

const EDGE_LIGHT = { accentLightLabel: "Edge Light", accentLightLocation: "left-edge" };
const R_PRO = { has3dModel: true, proSettings: true };

/**
 * Returns the SDK record of a board that the R-Pro protocol module connects by cable. Two of the boards also
 * connect through the 2.4 GHz receiver.
 */
export function rProSdk(productId = 0): SdkRecord {
  const wireless = productId === OV87_R_PRO_PRODUCT_ID || productId === OV100_R_PRO_PRODUCT_ID;
  const productIds = productId ? [productId, ...(wireless ? [OV_R_PRO_RECEIVER_PRODUCT_ID] : [])] : [];
  return Object.freeze({
    module: "./devices/r-pro-keyboard/r-pro-sdk",
    deviceFilters: productIds.map(proFilter),
  });
}

function proFilter(productId: number): DeviceFilter {
  return {
    vendorId: OV_PRO_VENDOR_ID,
    productId,
    usagePage: OV_PRO_CONFIG_USAGE_PAGE,
    usage: OV_PRO_CONFIG_USAGE,
  };
}

function rSeriesFilter(vendorId: number, productId: number): DeviceFilter {
  return { vendorId, productId, usagePage: OVR_CONFIG_USAGE_PAGE, usage: OVR_CONFIG_USAGE };
}

/**
 * Returns an SDK record for mice and the headset. Only the device chooser uses it, because their workspaces
 * connect them.
 */
function filtersOnly(deviceFilters: readonly DeviceFilter[]): SdkRecord {
  return { module: "", deviceFilters };
}

type KeyboardFacts = Omit<ModelRecord, "peripheralType" | "layoutFile" | "defaultSkin">;

/** Creates a keyboard's record. Its first finish is the default. */
function keyboard(facts: KeyboardFacts): ModelRecord {
  return Object.freeze({
    ...facts,
    peripheralType: PERIPHERAL_KEYBOARD,
    layoutFile: `./data/layouts/${facts.modelKey}.json`,
    defaultSkin: facts.skins[0]?.[0] ?? "",
  });
}

function mouse({ modelKey, displayName, deviceFilters, capabilities: has }: MouseRecord): ModelRecord {
  return Object.freeze({
    modelKey,
    displayName,
    peripheralType: PERIPHERAL_MOUSE,
    family: "tormak-mouse",
    capabilities: capabilities({
      extendedLighting: has.extendedLighting === true,
      haptics: has.haptics === true,
      softwareSleep: has.softwareSleep === true,
      factoryReset: has.factoryReset === true,
    }),
    sdk: filtersOnly(deviceFilters),
    defaultSkin: "black",
    skins: BLACK_WHITE,
  });
}

/**
 * All models. Every list derived from this table has its order: filters, layout files and the models of a
 * family.
 */
export const MODELS: readonly ModelRecord[] = Object.freeze([
  keyboard({
    modelKey: OV75_RILO_LAYOUT,
    family: "he-keyboard",
    displayName: "RI75 RO",
    skins: [
      ["rilo", "Rilo"],
      ["calvane", "Calvane"],
    ],
    capabilities: capabilities({ gamepad: true, has3dModel: true }),
    configProductId: OV75_CONFIG_PRODUCT_ID,
  }),
  keyboard({
    modelKey: DT61_AL_LAYOUT,
    family: "he-keyboard",
    displayName: "VO61HE-AL",
    skins: [
      ["dusmere", "DUSMERE"],
      ["pellam", "PELLAM"],
    ],
    capabilities: capabilities({
      gamepad: true,
      has3dModel: true,
      fixedFnLayer: true,
      usbIdentityGroup: "he-61",
    }),
  }),
  keyboard({
    modelKey: DT61_PL_LAYOUT,
    family: "he-keyboard",
    displayName: "VO61HE-PL",
    skins: [
      ["black", "Ostrel Black"],
      ["white", "Ostrel White"],
    ],
    capabilities: capabilities({
      gamepad: true,
      has3dModel: true,
      fixedFnLayer: true,
      usbIdentityGroup: "he-61",
    }),
  }),
  keyboard({
    modelKey: OV75_PRO_V2_LAYOUT,
    family: "pro-keyboard",
    displayName: "OV75 Pro V2",
    skins: BLACK_WHITE,
    capabilities: capabilities({
      has3dModel: true,
      liveLightingPreview: true,
      // The slider goes from 0 to 6, although the keyboard reports a maximum of 4.
      lightingSpeedSteps: 6,
      accentLightLabel: "Knob Light",
      accentLightLocation: "knob",
      proSettings: true,
    }),
  }),
  keyboard({
    modelKey: VO61_PRO_LAYOUT,
    family: "pro-keyboard",
    displayName: "VO61 Pro",
    skins: PRO_61_SKINS,
    sdk: { module: "./devices/pro-keyboard/vo61-via-sdk", deviceFilters: [proFilter(VO61_PRO_PRODUCT_ID)] },
    capabilities: capabilities({
      ...EDGE_LIGHT,
      has3dModel: true,
      viaMacros: true,
      rainbowModeIsEffect: true,
      // The firmware supports none of these three.
      perKeyLighting: false,
      softwareSleep: false,
      factoryReset: false,
    }),
  }),
  keyboard({
    // The same board with its factory firmware.
    modelKey: VO61_PRO_FACTORY_LAYOUT,
    catalogModelKey: VO61_PRO_LAYOUT,
    family: "pro-keyboard",
    displayName: "VO61 Pro",
    skins: PRO_61_SKINS,
    sdk: { module: PRO_KEYBOARD_MODULE, deviceFilters: [proFilter(VO61_PRO_FACTORY_PRODUCT_ID)] },
    capabilities: capabilities({ ...EDGE_LIGHT, has3dModel: true, proSettings: true }),
  }),
  keyboard({
    modelKey: VO61_R_PRO_LAYOUT,
    family: "r-pro-keyboard",
    displayName: "VO61R PRO",
    skins: BLACK_WHITE,
    sdk: rProSdk(VO61_R_PRO_PRODUCT_ID),
    capabilities: capabilities(R_PRO),
  }),
  keyboard({
    modelKey: OV87_R_PRO_LAYOUT,
    family: "r-pro-keyboard",
    displayName: "OV87R PRO",
    skins: BLACK_WHITE,
    sdk: rProSdk(OV87_R_PRO_PRODUCT_ID),
    capabilities: capabilities({ ...R_PRO, accentLightLabel: "Logo Light", accentLightLocation: "logo" }),
  }),
  keyboard({
    modelKey: OV100_R_PRO_LAYOUT,
    family: "r-pro-keyboard",
    displayName: "OV100R PRO",
    skins: BLACK_WHITE,
    sdk: rProSdk(OV100_R_PRO_PRODUCT_ID),
    capabilities: capabilities(R_PRO),
  }),
  keyboard({
    modelKey: OVR61_LAYOUT,
    family: "mechanical-keyboard",
    displayName: "OVR61",
    skins: BLACK_WHITE,
    capabilities: capabilities({ has3dModel: true }),
  }),
  keyboard({
    modelKey: OVR87_LAYOUT,
    family: "mechanical-keyboard",
    displayName: "OVR87",
    skins: BLACK_WHITE,
    sdk: { module: R_SERIES_MODULE, deviceFilters: [rSeriesFilter(OVR87_VENDOR_ID, OVR87_PRODUCT_ID)] },
    capabilities: capabilities({ has3dModel: true }),
  }),
  keyboard({
    modelKey: OVR100_LAYOUT,
    family: "mechanical-keyboard",
    displayName: "OVR100",
    skins: BLACK_WHITE,
    sdk: {
      module: R_SERIES_MODULE,
      deviceFilters: [
        rSeriesFilter(OVR100_VENDOR_ID, OVR100_PRODUCT_ID),
        {
          vendorId: OVR100_LEGACY_VENDOR_ID,
          productId: OVR100_LEGACY_PRODUCT_ID,
          usagePage: OVR100_LEGACY_CONFIG_USAGE_PAGE,
          usage: OVR100_LEGACY_CONFIG_USAGE,
        },
        rSeriesFilter(OVR100_WEB_VENDOR_ID, OVR100_WEB_PRODUCT_ID),
      ],
    },
    capabilities: capabilities({ has3dModel: true }),
  }),
  ...MICE.map(mouse),
  Object.freeze({
    modelKey: OV_CORDA_MODEL_KEY,
    peripheralType: PERIPHERAL_HEADSET,
    family: "headset",
    displayName: "OV Corda",
    defaultSkin: "black",
    skins: BLACK_WHITE,
    sdk: filtersOnly([OV_CORDA_USB_FILTER]),
    capabilities: capabilities(),
  } as const),
]);
