import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { DT61_FIRMWARE_MODEL, VO61_FIRMWARE_MODEL } from "./key-addresses";

export const OV75_LAYOUT = OV75_RILO_LAYOUT;
export const VO61_AL_LAYOUT = DT61_AL_LAYOUT;
export const VO61_PL_LAYOUT = DT61_PL_LAYOUT;

/** Any 61-size board: both call themselves the same on USB. */
const GENERIC_61 = /61HE|DT61|VO61/;

/** Tried in this order on the normalised names of a device. */
const DESCRIPTOR_RULES: readonly (readonly [pattern: RegExp, layout: string])[] = [
  [/DT61USQMHMHEPLRGB|61HE-?PL|61-HE-PL|61PL/, VO61_PL_LAYOUT],
  [/61HE-?AL|61-HE-AL|61AL/, VO61_AL_LAYOUT],
  [/VE75VIRADU|75HE|ORVANTA75|OV75/, OV75_LAYOUT],
];

/** What a firmware calls itself. The plastic board's reads like the aluminium board's model key. */
const FIRMWARE_LAYOUTS: Readonly<Record<string, string>> = {
  [VO61_FIRMWARE_MODEL]: VO61_AL_LAYOUT,
  [DT61_FIRMWARE_MODEL]: VO61_PL_LAYOUT,
  [OV75_LAYOUT]: OV75_LAYOUT,
};

export function isVo61Layout(layoutName: string): boolean {
  return layoutName === VO61_AL_LAYOUT || layoutName === VO61_PL_LAYOUT;
}

export function normalizeDeviceIdentityText(value: unknown): string {
  return String(value ?? "")
    .replace(/[\s_-]+/g, "-")
    .toUpperCase();
}

/** The layout that a device's names stand for; `genericVo61Fallback` for a 61-size board that doesn't say which. */
export function layoutFromDeviceIdentityText(
  value: unknown,
  genericVo61Fallback: string = VO61_AL_LAYOUT,
): string {
  const text = normalizeDeviceIdentityText(value);
  const named = DESCRIPTOR_RULES.find(([pattern]) => pattern.test(text));
  return named?.[1] ?? (GENERIC_61.test(text) ? genericVo61Fallback : "");
}

export function layoutFromFirmwareIdentityText(value: unknown): string {
  return FIRMWARE_LAYOUTS[normalizeDeviceIdentityText(value)] ?? "";
}

export interface DeviceIdentityTexts {
  /** Names from USB and from the keyboard's SDK. */
  descriptorParts?: readonly unknown[];
  /** What the firmware says about itself. */
  firmwareInfo?: readonly unknown[];
  /** The model on screen. */
  selectedLayout?: string;
  /** The 61-size board that the person named by opening its card. */
  physicalLayout?: string;
}

/** The layout of an open Hall-effect keyboard; empty when nothing names it. */
export function resolveDeviceLayout({
  descriptorParts = [],
  firmwareInfo = [],
  selectedLayout = "",
  physicalLayout = "",
}: DeviceIdentityTexts): string {
  const descriptor = descriptorParts.filter(Boolean).join(" ");
  const selected61 = isVo61Layout(selectedLayout) ? selectedLayout : VO61_AL_LAYOUT;

  // The person holds the board, which may run its sibling's firmware.
  if (isVo61Layout(physicalLayout)) return physicalLayout;

  const firmwareLayout = firmwareInfo.map(layoutFromFirmwareIdentityText).find(Boolean);
  if (firmwareLayout) return firmwareLayout;

  const descriptorLayout = layoutFromDeviceIdentityText(descriptor, "");
  if (isVo61Layout(descriptorLayout)) return descriptorLayout;
  if (GENERIC_61.test(normalizeDeviceIdentityText(descriptor))) return selected61;
  if (descriptorLayout) return descriptorLayout;

  return layoutFromDeviceIdentityText([descriptor, ...firmwareInfo.filter(Boolean)].join(" "), selected61);
}
