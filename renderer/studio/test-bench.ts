import { vi } from "vitest";
import { Bench, type BenchOptions } from "../../simulator/bench";
import { MODELS } from "../../simulator/models";
import { createSdkLoader } from "../device-sdk";
import { OV75_RILO_LAYOUT } from "../peripherals";
import { createConnection } from "./connection/connect-device";
import { createHidTabLock } from "./connection/hid-tab-lock";
import { createReconnection } from "./connection/reconnect";
import { createSessionEnd } from "./connection/session-end";
import { createActiveSdk } from "./core/active-sdk";
import { createHardwareWrite } from "./core/hardware-write";
import type { PageFunctions, Studio } from "./core/page";
import { createDeviceMemory } from "./discovery/device-memory";
import { createDiscovery } from "./discovery/discovery";
import { createDeviceIdentity } from "./identity/device-identity";
import { createModelSwitch } from "./read-in/model-switch";
import { createReadIn } from "./read-in/read-in";
import { loadDataFiles } from "./start-up/data-files";
import { createStartUpGates } from "./start-up/gates";
import { openTestPage } from "./test-page";

/** Where the built page finds them as files of their own. */
const MODULES: Readonly<Record<string, () => Promise<object>>> = {
  "./assets/hid-manager.min.js": () => import("../devices/he-keyboard/board-sdk"),
  "./devices/he-keyboard/sdk-adapter": () => import("../devices/he-keyboard/sdk-adapter"),
};

/** The files that the page reads at its start, by their path. */
const DATA_FILES = Object.fromEntries(
  Object.entries(import.meta.glob<{ default: never }>("../data/**/*.json", { eager: true })).map(
    ([path, { default: data }]) => [path.replace("../", "./"), data],
  ),
);

/**
 * For page tests: the page as `openTestPage` gives it, with all that connects devices, and a desk to plug them in.
 * It is past its start unless `started` says otherwise.
 */
export async function openTestBench(
  parts: (studio: Studio) => Partial<PageFunctions> = () => ({}),
  { started = true, ...benchOptions }: { started?: boolean } & Pick<BenchOptions, "clock"> = {},
) {
  const bench = new Bench({ models: MODELS, ...benchOptions });
  vi.spyOn(navigator, "hid", "get").mockReturnValue(bench.hid);
  const load = async (specifier: string) => MODULES[specifier]?.() ?? Promise.reject(new Error(specifier));
  // A lock of its own: the tests before this one are other pages, and may still have their devices.
  const lockName = crypto.randomUUID();
  const locks = {
    request: (_name: string, options: LockOptions, holder: LockGrantedCallback<unknown>) =>
      navigator.locks.request(lockName, options, holder),
  } as Pick<LockManager, "request">;

  const studio = openTestPage((studio) => ({
    ...createActiveSdk(studio, createSdkLoader(load)),
    ...createHardwareWrite(studio),
    ...createHidTabLock(studio, locks),
    ...createDeviceIdentity(studio),
    ...createConnection(studio),
    ...createSessionEnd(studio),
    ...createReconnection(studio),
    ...createReadIn(studio),
    ...createModelSwitch(studio),
    ...createDeviceMemory(studio),
    ...createDiscovery(studio),
    ...createStartUpGates(studio),
    linuxSetup: {
      openLinuxSetup: vi.fn(),
      syncLinuxSupport: vi.fn(),
    } as unknown as PageFunctions["linuxSetup"],
    applyLocalFirmwareValidationLayout: async () => false,
    refreshCloudProfilesBeforeDeviceApply: async () => false,
    ...parts(studio),
  }));
  const readJson = async (path: string): Promise<unknown> => DATA_FILES[path];
  if (started) {
    await loadDataFiles(studio.state, readJson);
    await studio.page.setLayout(OV75_RILO_LAYOUT);
    studio.page.settleLocalProfiles(true);
  }
  return {
    ...studio,
    bench,
    readJson,
    status: () => studio.dom.gateStatus.textContent,
    /** Another page may have them. */
    async devicesAreFree() {
      const { held = [] } = await navigator.locks.query();
      return !held.some(({ name }) => name === lockName);
    },
  };
}
