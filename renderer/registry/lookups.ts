import { type Capability, DEFAULT_CAPABILITIES, type ModelCapabilities } from "./capabilities";
import {
  FAMILIES,
  type FamilyName,
  type FamilyRecord,
  PERIPHERAL_KEYBOARD,
  PERIPHERALS,
  type PeripheralType,
  type PreviewCopy,
  type RailIcon,
  type SdkRecord,
  type Workspace,
} from "./families";
import { MODELS, type ModelRecord, type Skin } from "./models";
import type { DeviceFilter } from "./usb-identities";

/** The name of a key, a family or a type from the page, a profile or an account. It may be unknown. */
type Name = string | null | undefined;

export interface RailItem {
  id: string;
  label: string;
  ariaLabel: string;
  icon: RailIcon;
  badge: boolean;
  placement: "feature" | "utility";
}

export interface ResolvedSdk {
  module: string;
  /** "" if the family needs none. */
  adapter: string;
  deviceFilters: DeviceFilter[];
}

const MODEL_BY_KEY: ReadonlyMap<Name, ModelRecord> = new Map(MODELS.map((model) => [model.modelKey, model]));
const FAMILY_NAMES = Object.keys(FAMILIES) as FamilyName[];

function familyRecord(family: Name): FamilyRecord | undefined {
  return family && Object.hasOwn(FAMILIES, family) ? FAMILIES[family as FamilyName] : undefined;
}

// Types and families

export function peripheralTypes(): PeripheralType[] {
  return PERIPHERALS.map(({ type }) => type);
}

export function peripheralByType(
  type: Name,
): { type: PeripheralType; families: string[]; models: string[] } | null {
  const record = PERIPHERALS.find((peripheral) => peripheral.type === type);
  if (!record) return null;
  return {
    ...record,
    families: FAMILY_NAMES.filter((family) => FAMILIES[family].peripheralType === type),
    models: peripheralModels(type).map(({ modelKey }) => modelKey),
  };
}

export function peripheralModels(type: Name = PERIPHERAL_KEYBOARD): ModelRecord[] {
  return MODELS.filter((model) => model.peripheralType === type);
}

export function peripheralModel(modelKey: Name): ModelRecord | null {
  return MODEL_BY_KEY.get(modelKey) ?? null;
}

export function catalogModelKeyForModel(modelKey: Name): string {
  const model = peripheralModel(modelKey);
  return model?.catalogModelKey ?? model?.modelKey ?? "";
}

/** Returns true if both are the same product. Hardware variants of one product count as the same. */
export function sameCatalogModel(left: Name, right: Name): boolean {
  const product = catalogModelKeyForModel(left);
  return product !== "" && product === catalogModelKeyForModel(right);
}

export function modelMinimumFirmware(modelKey: Name): number {
  return Math.max(0, Number(peripheralModel(modelKey)?.minimumFirmware) || 0);
}

export function peripheralTypeForModel(modelKey: Name): PeripheralType | "" {
  return peripheralModel(modelKey)?.peripheralType ?? "";
}

export function peripheralTypeForFamily(family: Name): PeripheralType | "" {
  return familyRecord(family)?.peripheralType ?? "";
}

export function isKeyboardFamily(family: Name): boolean {
  return peripheralTypeForFamily(family) === PERIPHERAL_KEYBOARD;
}

/** Returns true for keyboards without Hall-effect switches. They share one workspace. */
export function isMechanicalFamily(family: Name): boolean {
  return isKeyboardFamily(family) && family !== "he-keyboard";
}

/** Returns the name that accounts use for the device class. For an unknown family this is its own name. */
export function accountPeripheralTypeForFamily(family: string): string {
  return peripheralTypeForFamily(family) || family;
}

export function isKnownPeripheralModel(type: Name, modelKey: Name): boolean {
  return peripheralModel(modelKey)?.peripheralType === type;
}

export function familyNames(): FamilyName[] {
  return [...FAMILY_NAMES];
}

export function familyForModel(modelKey: Name): FamilyName | "" {
  return peripheralModel(modelKey)?.family ?? "";
}

export function familyModels(family: Name): ModelRecord[] {
  return MODELS.filter((model) => model.family === family);
}

export function familyWorkspace(family: Name): Workspace {
  return familyRecord(family)?.workspace ?? "preview";
}

export function familyFirmwareProtocol(family: Name): string {
  return familyRecord(family)?.firmwareProtocol ?? "";
}

/** Returns the sections of the rail. Without a known model, it includes those that only some models have. */
export function familyRailItems(family: Name, modelKey?: Name): RailItem[] {
  const model = peripheralModel(modelKey);
  return (familyRecord(family)?.rail ?? [])
    .filter(({ requires }) => !requires || !model || Boolean(model.capabilities[requires]))
    .map(({ id, label, ariaLabel, icon, badge = false, placement = "feature" }) => ({
      id,
      label,
      ariaLabel,
      icon: { ...icon },
      badge,
      placement,
    }));
}

export function familyPreviewCopy(family: Name): PreviewCopy | null {
  const copy = familyRecord(family)?.previewCopy;
  return copy ? structuredClone(copy) : null;
}

// SDKs: the model's own record, else its family's

export function modelSdk(modelKey: Name): ResolvedSdk | null {
  const model = peripheralModel(modelKey);
  return resolveSdk(model?.sdk ?? familyRecord(model?.family)?.sdk);
}

export function familySdk(family: Name): ResolvedSdk | null {
  return resolveSdk(familyRecord(family)?.sdk);
}

export function familyHasSdk(family: Name): boolean {
  return Boolean(familyRecord(family)?.sdk);
}

export function modelDeviceFilters(modelKey: Name): DeviceFilter[] {
  return modelSdk(modelKey)?.deviceFilters ?? [];
}

/** Returns the filters for a device chooser for that class of device, without duplicates. */
export function deviceRequestFilters(type: Name = PERIPHERAL_KEYBOARD): DeviceFilter[] {
  const filters = peripheralModels(type).flatMap(({ modelKey }) => modelDeviceFilters(modelKey));
  return [...new Map(filters.map((filter) => [JSON.stringify(filter), filter])).values()];
}

function resolveSdk(sdk: SdkRecord | undefined): ResolvedSdk | null {
  if (!sdk) return null;
  return {
    module: sdk.module,
    adapter: sdk.adapter ?? "",
    deviceFilters: sdk.deviceFilters.map((filter) => ({ ...filter })),
  };
}

// Capabilities

export function modelCapabilities(modelKey: Name): ModelCapabilities {
  return { ...(peripheralModel(modelKey)?.capabilities ?? DEFAULT_CAPABILITIES) };
}

export function modelSupports(modelKey: Name, capability: Capability): boolean {
  return Boolean(peripheralModel(modelKey)?.capabilities[capability]);
}

/** Returns the models, including this one, that look alike until their firmware identifies itself. */
export function modelsSharingUsbIdentity(modelKey: Name): string[] {
  const group = peripheralModel(modelKey)?.capabilities.usbIdentityGroup;
  if (!group) return [];
  return MODELS.filter((model) => model.capabilities.usbIdentityGroup === group).map(
    (model) => model.modelKey,
  );
}

/** Returns true if Studio can't tell the two apart before they are open, and so can't switch between them. */
export function keyboardModelsShareHardware(left: Name, right: Name): boolean {
  return sameCatalogModel(left, right) || modelsSharingUsbIdentity(left).some((key) => key === right);
}

// Tables derived from the models of one type

export function modelLayoutFiles(type?: Name): Record<string, string> {
  return tableOf(type, (model) => model.layoutFile);
}

export function modelDisplayNames(type?: Name): Record<string, string> {
  return tableOf(type, (model) => model.displayName);
}

export function modelDefaultSkins(type?: Name): Record<string, string> {
  return tableOf(type, (model) => model.defaultSkin);
}

export function modelSkins(type?: Name): Record<string, Skin[]> {
  return tableOf(type, (model) => model.skins.map(([id, label]) => [id, label] as const));
}

export function modelHardwareLayouts(type?: Name): Record<string, string> {
  return tableOf(type, (model) => model.hardwareLayout);
}

export function models3d(type?: Name): Set<string> {
  return keysWith(type, "has3dModel");
}

export function lockedModels(type?: Name): Set<string> {
  return keysWith(type, "launchLocked");
}

export function modelConfigProductNames(type?: Name): Record<number, string> {
  return Object.fromEntries(
    peripheralModels(type).flatMap((model) =>
      model.configProductId ? [[model.configProductId, model.displayName]] : [],
    ),
  );
}

function tableOf<T>(type: Name, read: (model: ModelRecord) => T | undefined): Record<string, T> {
  const table: Record<string, T> = {};
  for (const model of peripheralModels(type)) {
    const value = read(model);
    if (value !== undefined) table[model.modelKey] = value;
  }
  return table;
}

function keysWith(type: Name, capability: Capability): Set<string> {
  const models = peripheralModels(type).filter((model) => model.capabilities[capability]);
  return new Set(models.map((model) => model.modelKey));
}
