/**
 * Every USB identity, model key and configuration collection that Studio recognizes. They are defined only
 * here, also for simulated devices and access rules.
 */

/** A filter for the browser's device chooser. */
export interface DeviceFilter {
  readonly vendorId: number;
  readonly productId?: number;
  readonly usagePage?: number;
  readonly usage?: number;
}

/** A pair of vendor and product ids. If other brands use the same pair, the product name decides. */
export interface UsbIdentity {
  readonly vendorId: number;
  readonly productId: number;
  readonly namePattern?: RegExp;
}

// Hall-effect keyboards. Product ids depend on the USB mode, not on the board. The board is identified by its
// name and by the model that its firmware reports.
/** The 75-size board, in every finish. */
export const OV75_RILO_LAYOUT = "VE75VIRADU";
export const DT61_AL_LAYOUT = "DT61USQMHMHEARGB";
export const DT61_PL_LAYOUT = "DT61USQMHMHEPLRGB";
export const ILLUMI_VENDOR_ID = 0x2e3c;
export const ILLUMI_CONFIG_USAGE_PAGE = 0xff1b;
export const ILLUMI_CONFIG_USAGE = 0x91;
export const OV_GAMEPAD_XBOX_PRODUCT_ID = 0xc366;
export const OV_GAMEPAD_CLASSIC_PRODUCT_ID = 0xc367;
export const ILLUMI_BOOTLOADER_PRODUCT_ID = 0x2f00;
/** The USB identity of a keyboard that waits for new firmware. Choosers list it without a name. */
export const BOOTLOADER_FILTER: DeviceFilter = Object.freeze({
  vendorId: ILLUMI_VENDOR_ID,
  productId: ILLUMI_BOOTLOADER_PRODUCT_ID,
});

// PRO and R-Pro keyboards
export const OV_PRO_VENDOR_ID = 0x36b0;
export const OV_PRO_CONFIG_USAGE_PAGE = 0xff60;
export const OV_PRO_CONFIG_USAGE = 0x61;
export const OV75_PRO_V2_LAYOUT = "OV75PROV2";
export const VO61_PRO_LAYOUT = "VO61PRO";
export const VO61_PRO_FACTORY_LAYOUT = "VO61PROFACTORY";
export const VO61_PRO_FACTORY_PRODUCT_ID = 0x304d;
export const VO61_R_PRO_LAYOUT = "VO61RPRO";
export const VO61_R_PRO_PRODUCT_ID = 0x302d;
export const OV87_R_PRO_LAYOUT = "OV87RPRO";
export const OV87_R_PRO_PRODUCT_ID = 0x5005;
export const OV100_R_PRO_LAYOUT = "OV100RPRO";
export const OV100_R_PRO_PRODUCT_ID = 0x5006;
/** The 2.4 GHz receiver of the 87- and 100-size R-Pro boards. */
export const OV_R_PRO_RECEIVER_PRODUCT_ID = 0x5002;
/** Product ids of R-Pro boards during a firmware update. */
const OV_R_PRO_UPDATE_PRODUCT_IDS: readonly number[] = Object.freeze([0x33ff, 0x55ff]);

// R Series keyboards
export const OVR61_LAYOUT = "OVR61";
export const OVR87_LAYOUT = "OVR87";
export const OVR87_VENDOR_ID = 0x36ae;
export const OVR87_PRODUCT_ID = 0x0265;
export const OVR100_LAYOUT = "OVR100";

// Unverified on hardware: these ids are known, but which board has which is an assumption, and the R Series
// collections are placeholders. Check them with real boards before relying on a write to one.
export const OV75_PRODUCT_ID = 0xc368;
export const OV75_CONFIG_PRODUCT_ID = 0xc365;
export const OV75_PRO_V2_PRODUCT_ID = 0x304c;
export const VO61_PRO_PRODUCT_ID = 0x3071;
export const OVR_VENDOR_ID = 0x35ae;
export const OVR61_PRODUCT_ID = 0x0251;
export const OVR_CONFIG_USAGE_PAGE = 0xff1c;
export const OVR_CONFIG_USAGE = 0x92;
export const OVR100_VENDOR_ID = 0x36ae;
export const OVR100_PRODUCT_ID = 0x0260;
export const OVR100_LEGACY_VENDOR_ID = 0x258a;
export const OVR100_LEGACY_PRODUCT_ID = 0x0049;
export const OVR100_LEGACY_CONFIG_USAGE_PAGE = 0xff1d;
export const OVR100_LEGACY_CONFIG_USAGE = 0x01;
export const OVR100_WEB_VENDOR_ID = 0x7dfa;
export const OVR100_WEB_PRODUCT_ID = 0x37a1;

// Garrow PRO
export const PB318_MODEL_KEY = "PB318";
export const PB318_DISPLAY_NAME = "OV GARROW PRO";
export const PB318_VENDOR_ID = 0x3554;
/** The 2.4 GHz receiver with 8000 Hz. */
export const PB318_PRODUCT_ID = 0xf5f7;
/** The mouse when connected by cable. */
export const PB318_WIRED_PRODUCT_ID = 0xf50f;
/** A receiver that other brands sell too. */
export const PB318_GARROW_RECEIVER_PRODUCT_ID = 0xf517;
export const PB318_GARROW_NAME_PATTERN = /\bgarrow\b/i;
export const PB318_USB_IDENTITIES: readonly UsbIdentity[] = Object.freeze([
  { vendorId: PB318_VENDOR_ID, productId: PB318_PRODUCT_ID },
  { vendorId: PB318_VENDOR_ID, productId: PB318_WIRED_PRODUCT_ID },
  {
    vendorId: PB318_VENDOR_ID,
    productId: PB318_GARROW_RECEIVER_PRODUCT_ID,
    namePattern: PB318_GARROW_NAME_PATTERN,
  },
]);
export const PB318_USB_FILTERS = filtersOf(PB318_USB_IDENTITIES);

// Tormak V2
export const TORMAK_V2_MODEL_KEY = "TORMAK_V2";
export const TORMAK_V2_DISPLAY_NAME = "OV TORMAK V2";
/** Vendor id of the controller's manufacturer, used by devices of many brands. */
export const TORMAK_V2_VENDOR_ID = 0x258a;
export const TORMAK_V2_PRODUCT_ID = 0x1007;
export const TORMAK_V2_PRODUCT_NAME_PATTERN = /\btormak\b/i;
/** An earlier board whose firmware can't be configured. It is recognized so that Studio can explain this. */
export const TORMAK_V2_LEGACY_VENDOR_ID = 0x30fa;
export const TORMAK_V2_LEGACY_PRODUCT_ID = 0x1040;
export const TORMAK_V2_USB_IDENTITIES: readonly UsbIdentity[] = Object.freeze([
  {
    vendorId: TORMAK_V2_VENDOR_ID,
    productId: TORMAK_V2_PRODUCT_ID,
    namePattern: TORMAK_V2_PRODUCT_NAME_PATTERN,
  },
  { vendorId: TORMAK_V2_LEGACY_VENDOR_ID, productId: TORMAK_V2_LEGACY_PRODUCT_ID },
]);
export const TORMAK_V2_USB_FILTERS = filtersOf(TORMAK_V2_USB_IDENTITIES);

// Selka: connects only through its receiver, which has the same identity for every brand of the platform
export const SELKA_MODEL_KEY = "SELKA";
export const SELKA_DISPLAY_NAME = "OV SELKA";
export const SELKA_VENDOR_ID = 0x1d57;
export const SELKA_RECEIVER_PRODUCT_ID = 0xfa60;
export const SELKA_PRODUCT_NAME_PATTERN = /\bselka\b/i;
export const SELKA_EVENT_USAGE_PAGE = 0x0a;
export const SELKA_CONFIG_USAGE_PAGE = 0x0b;
export const SELKA_USB_IDENTITIES: readonly UsbIdentity[] = Object.freeze([
  { vendorId: SELKA_VENDOR_ID, productId: SELKA_RECEIVER_PRODUCT_ID },
]);
export const SELKA_USB_FILTER: DeviceFilter = Object.freeze({
  vendorId: SELKA_VENDOR_ID,
  productId: SELKA_RECEIVER_PRODUCT_ID,
  usagePage: SELKA_CONFIG_USAGE_PAGE,
});

// Headset, through its dongle
export const OV_CORDA_MODEL_KEY = "OVCORDA";
export const OV_CORDA_VENDOR_ID = 0x291d;
export const OV_CORDA_PRODUCT_ID = 0x385d;
export const OV_CORDA_USB_FILTER: DeviceFilter = Object.freeze({
  vendorId: OV_CORDA_VENDOR_ID,
  productId: OV_CORDA_PRODUCT_ID,
});

/**
 * All keyboards except the Hall-effect ones, with the R-Pro receiver and update mode, in the order of the
 * Linux access rule.
 */
export const MECHANICAL_USB_IDENTITIES: readonly UsbIdentity[] = Object.freeze([
  { vendorId: OVR_VENDOR_ID, productId: OVR61_PRODUCT_ID },
  { vendorId: OVR87_VENDOR_ID, productId: OVR87_PRODUCT_ID },
  { vendorId: OVR100_VENDOR_ID, productId: OVR100_PRODUCT_ID },
  { vendorId: OVR100_LEGACY_VENDOR_ID, productId: OVR100_LEGACY_PRODUCT_ID },
  { vendorId: OVR100_WEB_VENDOR_ID, productId: OVR100_WEB_PRODUCT_ID },
  ...[
    OV75_PRO_V2_PRODUCT_ID,
    VO61_PRO_PRODUCT_ID,
    VO61_PRO_FACTORY_PRODUCT_ID,
    VO61_R_PRO_PRODUCT_ID,
    OV87_R_PRO_PRODUCT_ID,
    OV_R_PRO_RECEIVER_PRODUCT_ID,
    OV100_R_PRO_PRODUCT_ID,
    ...OV_R_PRO_UPDATE_PRODUCT_IDS,
  ].map((productId) => ({ vendorId: OV_PRO_VENDOR_ID, productId })),
]);

/**
 * Returns filters for a device chooser. It can filter only by ids, so names are checked after the user has
 * chosen.
 */
function filtersOf(identities: readonly UsbIdentity[]): readonly DeviceFilter[] {
  return Object.freeze(identities.map(({ vendorId, productId }) => Object.freeze({ vendorId, productId })));
}
