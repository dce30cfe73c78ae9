import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { PageFunctions, Studio } from "../core/page";
import { allReadings, type SettingsGroup } from "./readings";

export interface ReadIn {
  /** Reads all that the open Hall-effect keyboard holds. False when it can't be talked to, or left meanwhile. */
  hydrateFromDevice(): Promise<boolean>;
  /** What the last read-in brought. Groups that the keyboard doesn't have are in neither set. */
  readGroups(): ReadGroups;
  /**
   * From the start of a read-in until the keyboard and its profile agree, the page holds a mixture of both:
   * nothing may be saved to a profile then.
   */
  settingsAreMixed(): boolean;
  whileSettingsAreMixed<Result>(task: () => Promise<Result>): Promise<Result>;
}

export interface ReadGroups {
  readonly read: ReadonlySet<SettingsGroup>;
  readonly failed: ReadonlySet<SettingsGroup>;
}

const PANELS_AFTER_READ_IN = [
  "renderPerformanceControls",
  "renderMacroSummary",
  "renderAdvancedSummary",
  "renderSocdSummary",
  "renderWinLockControls",
  "syncGameLockActivationPolling",
  "renderAxisControls",
  "renderLightingLayerControls",
  "renderCalibrationStatus",
  "renderKeyboard",
] as const satisfies (keyof PageFunctions)[];

export function createReadIn(studio: Studio): ReadIn {
  const { state, page } = studio;
  let groups: ReadGroups = { read: new Set(), failed: new Set() };
  let mixtures = 0;
  let running: { device: HIDDevice; result: Promise<boolean> } | null = null;

  async function whileSettingsAreMixed<Result>(task: () => Promise<Result>): Promise<Result> {
    mixtures += 1;
    try {
      return await task();
    } finally {
      mixtures -= 1;
    }
  }

  async function readIn(manager: HeSdkManager, device: HIDDevice): Promise<boolean> {
    const isOpen = () => page.hasDevice() && state.manager === manager && manager.hidDevice === device;
    groups = { read: new Set(), failed: new Set() };

    const data = await page.writeHardware("Device data", () => manager.initData());
    if (!isOpen()) return false;
    if (data) {
      state.deviceData = data;
      await page.applyDetectedDeviceLayout(device, "Device data");
      if (!isOpen()) return false;
    }

    const info = await page.writeHardware("Device info", () => manager.initInfo());
    if (!isOpen()) return false;
    if (!info) {
      page.log("Config check failed", "Use the OV HE USB/config entry, not the paired Bluetooth keyboard.");
      return false;
    }
    state.deviceInfo = info;
    state.deviceInfoLayout = state.layoutName;
    page.renderAdvancedRemapAvailability?.();

    const read = new Set<SettingsGroup>();
    const failed = new Set<SettingsGroup>();
    for (const { label, group, read: ask, keep } of allReadings(studio, info)) {
      const answer = await page.writeHardware(label, () => ask(manager));
      if (!isOpen()) return false;
      await keep?.(answer as never);
      if (!isOpen()) return false;
      // What no panel has taken over isn't on the page, so a profile can't be made of it either.
      if (group) (answer !== null && keep ? read : failed).add(group);
    }
    for (const group of failed) read.delete(group);
    groups = { read, failed };

    for (const name of PANELS_AFTER_READ_IN) page[name]?.();
    page.updateConnectionStatus();
    page.profiles?.rememberVerifiedHardwareProfile();
    return true;
  }

  return {
    readGroups: () => groups,
    settingsAreMixed: () => mixtures > 0,
    whileSettingsAreMixed,

    async hydrateFromDevice() {
      const { manager } = state;
      const device = manager?.hidDevice;
      if (!page.hasDevice() || !device || !isHeSdkManager(manager)) return false;
      // The SDK takes one read at a time, so a second read-in of the same keyboard waits for the first.
      if (running?.device === device) return running.result;
      const result = whileSettingsAreMixed(() => readIn(manager, device)).finally(() => {
        if (running?.result === result) running = null;
      });
      running = { device, result };
      return result;
    },
  };
}
