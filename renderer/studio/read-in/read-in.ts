import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { SettingsGroup } from "../../core/state/he-settings";
import { errorMessage } from "../../core/texts";
import { type DeviceInfo, type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { nextTask } from "../../devices/hid/next-task";
import { forgetShownProfile } from "../../features/profiles/shown-profile";
import { PERIPHERAL_KEYBOARD, type PeripheralType } from "../../registry";
import { type CapabilityReport, createCapabilityReport } from "./capability-report";
import { createLateCheck, type LateCheck } from "./late-check";
import { allReadings, type Reading } from "./readings";
import { showSettings } from "./show-settings";

export interface ReadIn extends LateCheck, Pick<CapabilityReport, "keepInfoReport"> {
  /**
   * Reads everything that the open Hall-effect keyboard stores. Returns false if it can't be reached or was
   * disconnected.
   */
  hydrateFromDevice(): Promise<boolean>;
  /** Reads the device because the user wants to see its settings. Its profile is updated with them. */
  readDevice(): Promise<boolean>;
  /** Returns what the last read brought to the page. */
  readSettings(): ReadSettings;
  /**
   * Returns true while a device is being opened: from the start of reading it until it and its profile agree. Until then,
   * its screens may have settings of both.
   */
  settingsAreMixed(screens?: PeripheralType): boolean;
  whileSettingsAreMixed<Result>(task: () => Promise<Result>, screens?: PeripheralType): Promise<Result>;
  /** Clears what was read. Call it when the keyboard was disconnected. */
  forgetReadSettings(): void;
}

export interface ReadSettings {
  readonly groups: ReadonlySet<SettingsGroup>;
  /** True if everything that the keyboard stores was read. Only then may a profile be created from it. */
  readonly complete: boolean;
}

const NOTHING: ReadSettings = { groups: new Set(), complete: false };

export function createReadIn(studio: Studio): ReadIn {
  const { state, page } = studio;
  const capabilities = createCapabilityReport(studio);
  let latest = NOTHING;
  const mixtures: Record<PeripheralType, number> = { keyboard: 0, mouse: 0, headset: 0 };
  let running: { device: HIDDevice; result: Promise<boolean> } | null = null;

  async function whileSettingsAreMixed<Result>(
    task: () => Promise<Result>,
    screens: PeripheralType = PERIPHERAL_KEYBOARD,
  ): Promise<Result> {
    mixtures[screens] += 1;
    try {
      return await task();
    } finally {
      mixtures[screens] -= 1;
    }
  }

  /** Reads all settings. Returns null if the keyboard was disconnected in the meantime. */
  async function askForSettings(manager: HeSdkManager, info: DeviceInfo, isOpen: () => boolean) {
    forgetShownProfile(state, PERIPHERAL_KEYBOARD);
    const groups = new Set<SettingsGroup>();
    const failed = new Set<SettingsGroup>();
    const unanswered: string[] = [];
    const take = async ({ label, group, keep, inspect }: Reading, answer: unknown) => {
      let taken = answer;
      try {
        await keep(answer as never);
        await inspect?.(answer as never);
      } catch (error) {
        // Treat an answer that makes no sense like a missing one.
        page.core.log(`${label} failed`, errorMessage(error));
        taken = null;
      }
      if (taken === null) unanswered.push(label);
      if (group) (taken === null ? failed : groups).add(group);
    };

    let printCapabilities = () => {};
    const news = [
      () => {
        printCapabilities = capabilities.logCapabilities(info);
      },
      () => page.advanced.renderAdvancedRemapAvailability(),
    ];
    /** Shows the keyboard's last answer on the page. */
    let catchUp: () => unknown = () => {};
    for (const reading of allReadings(studio, info)) {
      const asked = page.core.writeHardware(reading.label, () => reading.read(manager));
      // Send the request first, and update the page while the keyboard answers.
      await nextTask();
      if (!isOpen()) return null;
      await catchUp();
      news.shift()?.();
      const answer = await asked;
      if (!isOpen()) return null;
      catchUp = () => take(reading, answer);
      if (!reading.steersNext) continue;
      await catchUp();
      if (!isOpen()) return null;
      catchUp = () => {};
    }
    await catchUp();
    printCapabilities();
    for (const group of failed) groups.delete(group);
    return { groups, failed, unanswered };
  }

  async function readIn(manager: HeSdkManager, device: HIDDevice): Promise<boolean> {
    const isOpen = () => page.core.hasDevice() && state.manager === manager && manager.hidDevice === device;
    latest = NOTHING;

    const askData = () => page.core.writeHardware("Device data", () => manager.initData());
    const askInfo = () => page.core.writeHardware("Device info", () => manager.initInfo());
    const learnFrom = async (data: StudioState["deviceData"]) => {
      if (!data || !isOpen()) return;
      state.deviceData = data;
      await page.identity.applyDetectedDeviceLayout(device, "Device data");
    };

    let data = await askData();
    await learnFrom(data);
    if (!isOpen()) return false;
    let info = await askInfo();
    if (!isOpen()) return false;
    // Key addresses depend on the device data, and all other reads on the device info, so request a missing
    // one again.
    if (data && !info) info = await askInfo();
    if (info && !data) {
      data = await askData();
      await learnFrom(data);
    }
    if (!isOpen()) return false;
    if (!info) {
      page.core.log(
        "Config check failed",
        "Use the OV HE USB/config entry, not the paired Bluetooth keyboard.",
      );
      return false;
    }
    state.deviceInfo = info;
    state.deviceInfoLayout = state.layoutName;

    const answers = await askForSettings(manager, info, isOpen);
    if (!answers) return false;
    const { groups, failed } = answers;
    latest = { groups, complete: data !== null && failed.size === 0 };
    const unanswered = [...(data ? [] : ["Device data"]), ...answers.unanswered];

    // Later entries have pushed each read's own error out of the log.
    if (unanswered.length > 0) {
      const advice = "Use Read Device in Performance to try again.";
      page.core.log("Some settings couldn't be read", `${unanswered.join(", ")} failed. ${advice}`);
    }

    showSettings(page);
    page.gameLock.syncGameLockActivationPolling();
    page.performance.renderCalibrationStatus();
    page.gate.renderDeviceSummary();
    page.profiles?.rememberVerifiedHardwareProfile();
    return true;
  }

  return {
    ...createLateCheck(studio),
    keepInfoReport: capabilities.keepInfoReport,
    readSettings: () => latest,
    settingsAreMixed: (screens = PERIPHERAL_KEYBOARD) => mixtures[screens] > 0,
    whileSettingsAreMixed,

    readDevice: async () => page.profiles?.readDeviceIntoProfile() ?? page.readIn.hydrateFromDevice(),

    forgetReadSettings() {
      latest = NOTHING;
    },

    async hydrateFromDevice() {
      const { manager } = state;
      const device = manager?.hidDevice;
      if (!page.core.hasDevice() || !device || !isHeSdkManager(manager)) return false;
      // The SDK can run only one read at a time, so a second read of the same keyboard gets the first one's
      // result.
      if (running?.device === device) return running.result;
      const result = whileSettingsAreMixed(() => readIn(manager, device)).finally(() => {
        if (running?.result === result) running = null;
      });
      running = { device, result };
      return result;
    },
  };
}
