import type { Studio } from "../../core/page";
import { HE_BOARDS, SHIFTING_PROGRAMS } from "../../devices/he-keyboard/boards";
import {
  layoutFromDeviceIdentityText,
  resolveDeviceLayout,
} from "../../devices/he-keyboard/layout-detection";
import { deviceTexts, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { isOvCordaIdentity } from "../../devices/headset/identity";
import {
  DT61_AL_LAYOUT,
  familyForModel,
  ILLUMI_VENDOR_ID,
  isMechanicalFamily,
  keyboardModelsShareHardware,
  modelConfigProductNames,
  modelSupports,
  OV_CORDA_MODEL_KEY,
  OV75_RILO_LAYOUT,
  PERIPHERAL_KEYBOARD,
  peripheralModel,
  peripheralTypeForFamily,
  sameCatalogModel,
} from "../../registry";
import type { DeviceCardEntry } from "../discovery/device-memory";
import {
  cabledMechanicalModel,
  type HidRecord,
  isIllumiConfigDevice,
  isRProReceiver,
  mouseModelForHidDevice,
} from "./config-interfaces";

/** Finds out which model a device is, as far as that is possible before it is open. */
export interface DeviceIdentity {
  /** Returns "" for anything but the configuration interface of a mechanical keyboard. */
  mechanicalModelForConfigDevice(device: HIDDevice): string;
  isStudioConfigDevice(device: HIDDevice): boolean;
  studioConfigDeviceMatchesModel(device: HIDDevice, modelKey: string): boolean;
  pickConfigDevice(devices: readonly HIDDevice[], preferredModel?: string): HIDDevice | null;
  hidDeviceMatchesEntry(device: HIDDevice, entry: DeviceCardEntry): boolean;

  /**
   * Returns the open keyboard's firmware, if it is one of the two that decide the key positions of a 61-size
   * board.
   */
  connectedFirmwareAddressModel(): string;
  /**
   * Switches to the model that the open keyboard turned out to be. Returns true if that changed the model.
   */
  applyDetectedDeviceLayout(device: HIDDevice, source: string): Promise<boolean>;

  /** Returns the device's name, or without an argument the open keyboard's. */
  deviceDisplayName(device?: HIDDevice | null): string;
  layoutDisplayName(modelKey?: string): string;
  /** Returns the devices' names for the log, each name once. */
  describeDevices(devices: readonly HIDDevice[]): string;
}

export function createDeviceIdentity({ state, page }: Studio): DeviceIdentity {
  const mechanicalModelForConfigDevice = (device: HIDDevice) =>
    cabledMechanicalModel(device) || page.rProReceivers?.rProReceiverModel(device) || "";

  const isStudioConfigDevice = (device: HIDDevice) =>
    isIllumiConfigDevice(device) || mechanicalModelForConfigDevice(device) !== "";

  function studioConfigDeviceMatchesModel(device: HIDDevice, modelKey: string): boolean {
    const family = familyForModel(modelKey);
    if (isMechanicalFamily(family)) {
      return sameCatalogModel(mechanicalModelForConfigDevice(device), modelKey);
    }
    return family === "he-keyboard" && isIllumiConfigDevice(device) && heBoardMatches(device, modelKey);
  }

  function detectedLayout(device: HIDDevice): string {
    const { manager } = state;
    const sdkNames = isHeSdkManager(manager)
      ? [manager.device?.product, manager.hidProtocol.curDevice?.product]
      : [];
    return resolveDeviceLayout({
      descriptorParts: [device.productName, ...sdkNames],
      firmwareInfo: [state.firmwareProtocolIdentity?.bModel, ...deviceTexts(state.deviceData)],
      selectedLayout: state.layoutName,
      physicalLayout: state.connectedPhysicalLayout,
    });
  }

  const layoutDisplayName = (modelKey = state.layoutName) =>
    peripheralModel(modelKey)?.displayName ?? peripheralModel(OV75_RILO_LAYOUT)?.displayName ?? "";

  function deviceDisplayName(device = state.manager?.hidDevice): string {
    if (!device || device === state.manager?.hidDevice) return layoutDisplayName();
    return unopenedDeviceName(device, mechanicalModelForConfigDevice(device));
  }

  return {
    mechanicalModelForConfigDevice,
    isStudioConfigDevice,
    studioConfigDeviceMatchesModel,

    pickConfigDevice(devices, preferredModel = state.layoutName) {
      const isPreferred = (device: HIDDevice) =>
        sameCatalogModel(mechanicalModelForConfigDevice(device), preferredModel);
      return devices.find(isPreferred) ?? devices.find(isStudioConfigDevice) ?? null;
    },

    hidDeviceMatchesEntry(device, { family, modelKey }) {
      if (family === "headset") return modelKey === OV_CORDA_MODEL_KEY && isOvCordaIdentity(device);
      if (family === "tormak-mouse") return mouseModelForHidDevice(device) === modelKey;
      if (peripheralTypeForFamily(family) !== PERIPHERAL_KEYBOARD) return false;
      // A receiver names its keyboard only once it is open.
      if (family === "r-pro-keyboard" && isRProReceiver(device)) return true;
      return studioConfigDeviceMatchesModel(device, modelKey);
    },

    connectedFirmwareAddressModel() {
      const texts = [state.firmwareProtocolIdentity?.bModel ?? "", ...deviceTexts(state.deviceData)];
      return texts.find((text) => SHIFTING_PROGRAMS.includes(String(text).trim().toUpperCase())) ?? "";
    },

    async applyDetectedDeviceLayout(device, source) {
      const layoutName = detectedLayout(device);
      const usable = state.rawLayouts.has(layoutName) && !modelSupports(layoutName, "launchLocked");
      if (!usable || layoutName === state.layoutName) return false;
      await page.readIn.setLayout(layoutName);
      page.core.log("Layout auto-selected", `${source}: ${layoutDisplayName(layoutName)}`);
      // Show the model's profile until the keyboard is read. Otherwise a save would put the empty page into
      // it.
      await page.profiles?.activateProfileForLayout(layoutName);
      return true;
    },

    deviceDisplayName,
    layoutDisplayName,
    describeDevices: (devices) => [...new Set(devices.map(deviceDisplayName))].join(" | "),
  };
}

/** Checks the name before the product id, because boards of both sizes may report the same id. */
function heBoardMatches(device: HidRecord, modelKey: string): boolean {
  const named = layoutFromDeviceIdentityText(device.productName);
  const nameless = HE_BOARDS.find(({ namelessProductId }) => namelessProductId === device.productId);
  return keyboardModelsShareHardware(named || (nameless?.modelKey ?? DT61_AL_LAYOUT), modelKey);
}

/** Returns the name of a device that isn't the open keyboard, regardless of the model on screen. */
function unopenedDeviceName(device: HidRecord, mechanicalModel: string): string {
  const headset = isOvCordaIdentity(device) ? OV_CORDA_MODEL_KEY : "";
  const isHeBoard = device.vendorId === ILLUMI_VENDOR_ID;
  // Both 61-size boards look alike until they are open, so don't name either.
  const heBoard = isHeBoard ? layoutFromDeviceIdentityText(device.productName, GENERIC_61) : "";
  if (heBoard === GENERIC_61) return GENERIC_61;
  const model = mechanicalModel || mouseModelForHidDevice(device) || headset || heBoard;
  return (
    peripheralModel(model)?.displayName ||
    (isHeBoard && modelConfigProductNames()[device.productId]) ||
    device.productName ||
    "Unknown device"
  );
}

const GENERIC_61 = "VO61 HE";
