/*
 * Describes the device families of the studio as data: which kind of peripheral a family is, which
 * workspace it opens, which items its rail shows, and which SDK module and device filters reach
 * its hardware. The rails and SDK records are defined first and then combined in `FAMILIES`. The
 * types `MouseSection` and `FamilyName` are derived from these tables, so a change to the data
 * also changes what other modules must handle. Nothing here connects to a device or loads a
 * module.
 */
import type { Capability } from "./capabilities";
import type { DeviceFilter } from "./usb-identities";
import {
  ILLUMI_CONFIG_USAGE,
  ILLUMI_CONFIG_USAGE_PAGE,
  ILLUMI_VENDOR_ID,
  OV_PRO_CONFIG_USAGE,
  OV_PRO_CONFIG_USAGE_PAGE,
  OV_PRO_VENDOR_ID,
  OV75_PRO_V2_PRODUCT_ID,
  OVR_CONFIG_USAGE,
  OVR_CONFIG_USAGE_PAGE,
  OVR_VENDOR_ID,
  OVR61_PRODUCT_ID,
} from "./usb-identities";

export const PERIPHERAL_KEYBOARD = "keyboard";
export const PERIPHERAL_MOUSE = "mouse";
export const PERIPHERAL_HEADSET = "headset";

export type PeripheralType = typeof PERIPHERAL_KEYBOARD | typeof PERIPHERAL_MOUSE | typeof PERIPHERAL_HEADSET;

/** The module that talks to a model's devices, and the filters that find them. */
export interface SdkRecord {
  /** Page-relative module. */
  readonly module: string;
  /** Page-relative module that adapts the SDK to Studio. */
  readonly adapter?: string;
  readonly deviceFilters: readonly DeviceFilter[];
}

export type Workspace = "studio" | "headset" | "mouse" | "preview";

/** The pictograms that the rail can draw. */
export type RailGlyph =
  | "grid"
  | "sun"
  | "keys"
  | "command"
  | "bolt"
  | "pulse"
  | "mouse"
  | "target"
  | "sound"
  | "microphone"
  | "sliders"
  | "swap"
  | "gauge"
  | "gamepad"
  | "typing"
  | "vibration";

/**
 * Both properties are optional, so the type also accepts an icon with neither; an entry has to set
 * one of them to show anything.
 */
export interface RailIcon {
  readonly glyph?: RailGlyph;
  /** Page-relative picture, shown instead of a glyph. */
  readonly src?: string;
}

/**
 * One entry of the rail. `requires` names a key of the model capabilities, so a misspelt
 * capability doesn't compile.
 */
export interface RailItemRecord {
  readonly id: string;
  readonly label: string;
  readonly ariaLabel: string;
  readonly icon: RailIcon;
  /** Shows a status dot that a feature turns on. */
  readonly badge?: boolean;
  readonly placement?: "feature" | "utility";
  /** Hides the item for models without this capability. */
  readonly requires?: Capability;
}

/** Texts of the page that is shown for a family without a workspace. */
export interface PreviewCopy {
  readonly eyebrow: string;
  readonly title: string;
  readonly description: string;
  readonly features: Readonly<Record<string, readonly [title: string, message: string]>>;
}

/**
 * Only the peripheral type and the rail are required. Without `workspace` a family gets the
 * preview page, and without `sdk` its models have to bring their own record.
 */
export interface FamilyRecord {
  readonly peripheralType: PeripheralType;
  readonly workspace?: Workspace;
  /** SDK for models that don't declare their own. */
  readonly sdk?: SdkRecord;
  readonly rail: readonly RailItemRecord[];
  readonly previewCopy?: PreviewCopy;
  readonly firmwareProtocol?: string;
}

/**
 * `Object.freeze` protects the list itself, not the objects in it; those are guarded only by the
 * `readonly` type.
 */
export const PERIPHERALS: readonly { readonly type: PeripheralType }[] = Object.freeze([
  { type: PERIPHERAL_KEYBOARD },
  { type: PERIPHERAL_MOUSE },
  { type: PERIPHERAL_HEADSET },
]);

/**
 * The gamepad item depends on a capability that is false by default, so it appears only for models
 * that set it.
 */
const HE_RAIL: readonly RailItemRecord[] = [
  { id: "trigger", label: "TRIGGER", ariaLabel: "Rapid Trigger", icon: { glyph: "bolt" } },
  { id: "keymap", label: "KEYMAP", ariaLabel: "Key mapping", icon: { glyph: "keys" } },
  { id: "lighting", label: "LIGHTING", ariaLabel: "Lighting", icon: { glyph: "sun" } },
  { id: "socd", label: "SOCD", ariaLabel: "SOCD", icon: { glyph: "swap" } },
  {
    id: "performance",
    label: "PERFORMANCE",
    ariaLabel: "Performance",
    icon: { glyph: "gauge" },
    badge: true,
  },
  {
    id: "gamepad",
    label: "GAMEPAD",
    ariaLabel: "Gamepad",
    icon: { glyph: "gamepad" },
    badge: true,
    requires: "gamepad",
  },
  { id: "typing", label: "TYPING TEST", ariaLabel: "Typing test", icon: { glyph: "typing" } },
];

/**
 * Shared by the families "pro-keyboard", "r-pro-keyboard" and "mechanical-keyboard", so an edit
 * here changes the rail of all three.
 */
const MECHANICAL_RAIL: readonly RailItemRecord[] = [
  { id: "keymap", label: "KEYMAP", ariaLabel: "Key mapping", icon: { glyph: "keys" } },
  { id: "lighting", label: "LIGHTING", ariaLabel: "Lighting", icon: { glyph: "sun" } },
  { id: "macros", label: "MACROS", ariaLabel: "Macros", icon: { glyph: "command" } },
  { id: "settings", label: "SETTINGS", ariaLabel: "Settings", icon: { glyph: "sliders" } },
  { id: "typing", label: "TYPING TEST", ariaLabel: "Typing test", icon: { glyph: "typing" } },
];

/**
 * `as const satisfies` checks the items against `RailItemRecord` and still keeps their ids as
 * literal types. A plain type annotation would widen them to `string`, and `MouseSection` would
 * then accept any text. Lighting and haptics need capabilities that are false by default, so a
 * mouse shows them only if its model turns them on.
 */
const MOUSE_RAIL = [
  { id: "overview", label: "OVERVIEW", ariaLabel: "Overview", icon: { glyph: "mouse" } },
  { id: "buttons", label: "BUTTONS", ariaLabel: "Buttons", icon: { glyph: "grid" } },
  { id: "dpi", label: "DPI", ariaLabel: "DPI", icon: { glyph: "target" } },
  { id: "polling", label: "POLLING", ariaLabel: "Polling rate", icon: { glyph: "pulse" } },
  {
    id: "lighting",
    label: "LIGHTING",
    ariaLabel: "Lighting",
    icon: { glyph: "sun" },
    requires: "extendedLighting",
  },
  {
    id: "haptics",
    label: "HAPTICS",
    ariaLabel: "Haptics",
    icon: { glyph: "vibration" },
    requires: "haptics",
  },
] as const satisfies readonly RailItemRecord[];

/**
 * The union of the ids in `MOUSE_RAIL`, from "overview" to "haptics". The table of panel builders
 * is keyed by it, so a new rail item needs a panel and a removed one leaves a key that no longer
 * compiles.
 */
export type MouseSection = (typeof MOUSE_RAIL)[number]["id"];

const HEADSET_RAIL: readonly RailItemRecord[] = [
  { id: "sound", label: "SOUND", ariaLabel: "Sound", icon: { glyph: "sound" } },
  { id: "microphone", label: "MICROPHONE", ariaLabel: "Microphone", icon: { glyph: "microphone" } },
  { id: "equalizer", label: "EQUALIZER", ariaLabel: "Equalizer", icon: { glyph: "sliders" } },
];

/**
 * With no product id, the filter accepts any product of this vendor that has the given usage page
 * and usage. Telling the models apart has to happen after that.
 */
const HE_KEYBOARD_SDK: SdkRecord = {
  module: "./assets/hid-manager.min.js",
  adapter: "./devices/he-keyboard/sdk-adapter",
  // Don't filter by product id: it changes with the firmware, the board revision and the USB mode.
  deviceFilters: [
    { vendorId: ILLUMI_VENDOR_ID, usagePage: ILLUMI_CONFIG_USAGE_PAGE, usage: ILLUMI_CONFIG_USAGE },
  ],
};

/**
 * Exported so that records elsewhere can name the same module as the table below. The paths are
 * plain strings, so the compiler doesn't notice when a file moves.
 */
export const PRO_KEYBOARD_MODULE = "./devices/pro-keyboard/pro-series-sdk";
export const R_SERIES_MODULE = "./devices/mechanical-keyboard/r-series-sdk";

/** Families are listed in the order of this table. */
export const FAMILIES = Object.freeze({
  "he-keyboard": {
    peripheralType: PERIPHERAL_KEYBOARD,
    workspace: "studio",
    sdk: HE_KEYBOARD_SDK,
    rail: HE_RAIL,
    firmwareProtocol: "illumi-he",
  },
  "pro-keyboard": {
    peripheralType: PERIPHERAL_KEYBOARD,
    workspace: "studio",
    sdk: {
      module: PRO_KEYBOARD_MODULE,
      deviceFilters: [
        {
          vendorId: OV_PRO_VENDOR_ID,
          productId: OV75_PRO_V2_PRODUCT_ID,
          usagePage: OV_PRO_CONFIG_USAGE_PAGE,
          usage: OV_PRO_CONFIG_USAGE,
        },
      ],
    },
    rail: MECHANICAL_RAIL,
  },
  "r-pro-keyboard": {
    // Each board declares its own SDK record, because only two of them also connect through the receiver.
    peripheralType: PERIPHERAL_KEYBOARD,
    workspace: "studio",
    rail: MECHANICAL_RAIL,
  },
  "mechanical-keyboard": {
    peripheralType: PERIPHERAL_KEYBOARD,
    workspace: "studio",
    sdk: {
      module: R_SERIES_MODULE,
      deviceFilters: [
        {
          vendorId: OVR_VENDOR_ID,
          productId: OVR61_PRODUCT_ID,
          usagePage: OVR_CONFIG_USAGE_PAGE,
          usage: OVR_CONFIG_USAGE,
        },
      ],
    },
    rail: MECHANICAL_RAIL,
  },
  /** All mice share this family. */
  "tormak-mouse": { peripheralType: PERIPHERAL_MOUSE, workspace: "mouse", rail: MOUSE_RAIL },
  headset: { peripheralType: PERIPHERAL_HEADSET, workspace: "headset", rail: HEADSET_RAIL },
} as const satisfies Record<string, FamilyRecord>);

/**
 * The keys of the table as a union, such as "he-keyboard" or "headset". It stays this exact
 * because `FAMILIES` is checked with `satisfies`; annotated as a `Record<string, FamilyRecord>`,
 * its keys would be just `string` and a misspelt family name would compile.
 */
export type FamilyName = keyof typeof FAMILIES;
