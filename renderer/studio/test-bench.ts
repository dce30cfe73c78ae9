import { vi } from "vitest";
import { Bench } from "../../simulator/bench";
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
import { createStartUpGates } from "./start-up/gates";
import { openTestPage } from "./test-page";

/** Where the built page finds them as files of their own. */
const MODULES: Readonly<Record<string, () => Promise<object>>> = {
  "./assets/hid-manager.min.js": () => import("../devices/he-keyboard/board-sdk"),
  "./devices/he-keyboard/sdk-adapter": () => import("../devices/he-keyboard/sdk-adapter"),
};

/** For page tests: the page as `openTestPage` gives it, with all that connects devices, and a desk to plug them in. */
export async function openTestBench(parts: (studio: Studio) => Partial<PageFunctions> = () => ({})) {
  const bench = new Bench({ models: MODELS });
  vi.spyOn(navigator, "hid", "get").mockReturnValue(bench.hid);
  const load = async (specifier: string) => MODULES[specifier]?.() ?? Promise.reject(new Error(specifier));
  // A lock of its own: the tests before this one are other pages, and may still have their devices.
  const lockName = crypto.randomUUID();
  const locks = {
    request: (_name: string, options: LockOptions, holder: LockGrantedCallback<unknown>) =>
      navigator.locks.request(lockName, options, holder),
  } as Pick<LockManager, "request">;
  const layouts = import.meta.glob<{ default: never }>("../data/layouts/*.json", { eager: true });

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
    linuxSetup: { openLinuxSetup: vi.fn() } as unknown as PageFunctions["linuxSetup"],
    refreshCloudProfilesBeforeDeviceApply: async () => false,
    ...parts(studio),
  }));
  for (const [path, { default: layout }] of Object.entries(layouts)) {
    studio.state.rawLayouts.set(path.replace(/^.*\/|\.json$/g, ""), layout);
  }
  await studio.page.setLayout(OV75_RILO_LAYOUT);
  studio.page.settleLocalProfiles(true);
  return {
    ...studio,
    bench,
    status: () => studio.dom.gateStatus.textContent,
    /** Another page may have them. */
    async devicesAreFree() {
      const { held = [] } = await navigator.locks.query();
      return !held.some(({ name }) => name === lockName);
    },
  };
}
