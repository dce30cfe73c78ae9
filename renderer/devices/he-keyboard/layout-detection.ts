import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { HE_BOARDS } from "./boards";

export const OV75_LAYOUT = OV75_RILO_LAYOUT;
export const VO61_AL_LAYOUT = DT61_AL_LAYOUT;
export const VO61_PL_LAYOUT = DT61_PL_LAYOUT;

/** Matches any 61-size board. Both have the same name on USB. */
const GENERIC_61 = /61HE|DT61|VO61/;

export function isVo61Layout(layoutName: string): boolean {
  return layoutName === VO61_AL_LAYOUT || layoutName === VO61_PL_LAYOUT;
}

export function normalizeDeviceIdentityText(value: unknown): string {
  return String(value ?? "")
    .replace(/[\s_-]+/g, "-")
    .toUpperCase();
}

/**
 * Returns the layout that a device's names belong to. `genericVo61Fallback` is used for a 61-size board that
 * doesn't say which one it is.
 */
export function layoutFromDeviceIdentityText(
  value: unknown,
  genericVo61Fallback: string = VO61_AL_LAYOUT,
): string {
  const text = normalizeDeviceIdentityText(value);
  // If several boards are named, a 61-size one comes before the 75-size one.
  const named = HE_BOARDS.findLast(({ usbName }) => usbName.test(text));
  return named?.modelKey ?? (GENERIC_61.test(text) ? genericVo61Fallback : "");
}

export function layoutFromFirmwareIdentityText(value: unknown): string {
  const text = normalizeDeviceIdentityText(value);
  return HE_BOARDS.find(({ program }) => program.name === text)?.modelKey ?? "";
}

export interface DeviceIdentityTexts {
  /** Names from USB and from the keyboard's SDK. */
  descriptorParts?: readonly unknown[];
  /** Names that the firmware reports. */
  firmwareInfo?: readonly unknown[];
  /** The model on screen. */
  selectedLayout?: string;
  /** The 61-size board whose card the user opened. */
  physicalLayout?: string;
}

/** Returns the layout of an open Hall-effect keyboard, or "" if it can't be identified. */
export function resolveDeviceLayout({
  descriptorParts = [],
  firmwareInfo = [],
  selectedLayout = "",
  physicalLayout = "",
}: DeviceIdentityTexts): string {
  const descriptor = descriptorParts.filter(Boolean).join(" ");
  const selected61 = isVo61Layout(selectedLayout) ? selectedLayout : VO61_AL_LAYOUT;

  // The user knows the board. It may run the firmware of its twin.
  if (isVo61Layout(physicalLayout)) return physicalLayout;

  const firmwareLayout = firmwareInfo.map(layoutFromFirmwareIdentityText).find(Boolean);
  if (firmwareLayout) return firmwareLayout;

  const descriptorLayout = layoutFromDeviceIdentityText(descriptor, "");
  if (isVo61Layout(descriptorLayout)) return descriptorLayout;
  if (GENERIC_61.test(normalizeDeviceIdentityText(descriptor))) return selected61;
  if (descriptorLayout) return descriptorLayout;

  return layoutFromDeviceIdentityText([descriptor, ...firmwareInfo.filter(Boolean)].join(" "), selected61);
}
