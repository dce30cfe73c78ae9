import { inject, vi } from "vitest";
import { Bench, type BenchOptions } from "../../../simulator/bench";
import { timerClock } from "../../../simulator/clock";
import { MODELS } from "../../../simulator/models";
import { createActiveSdk } from "../../core/active-sdk";
import { createHardwareWrite, type HardwareWrite } from "../../core/hardware-write";
import type { Studio } from "../../core/page";
import { addParts, type PageParts } from "../../core/test/studio";
import * as boardSdk from "../../devices/he-keyboard/board-sdk";
import * as sdkAdapter from "../../devices/he-keyboard/sdk-adapter";
import { nextTask } from "../../devices/hid/next-task";
import { createSdkLoader, importModule } from "../../devices/sdk-loader";
import { OV75_RILO_LAYOUT } from "../../registry";
import { createConnections } from "../connection";
import { createDeviceMemory } from "../discovery/device-memory";
import { createDiscovery } from "../discovery/discovery";
import { createDeviceIdentity } from "../identity/device-identity";
import { createLinuxSetup } from "../linux/setup";
import { createModelSwitch } from "../read-in/model-switch";
import { createReadIn } from "../read-in/read-in";
import { loadDataFiles } from "../start-up/data-files";
import { createStartUpGates } from "../start-up/gates";
import type { StartUpSteps } from "../start-up/start-up";
import { LEAST_KEYBOARD_MODULE } from "./least-keyboard-module";
import { openTestPage } from "./page";

declare module "vitest" {
  interface ProvidedContext {
    /** True if the keyboard module only answers the least. */
    answersLeast: boolean;
  }
}

/** Modules that the built page loads as separate files. */
const MODULES: Readonly<Record<string, object>> = {
  "./assets/hid-manager.min.js": inject("answersLeast") ? LEAST_KEYBOARD_MODULE : boardSdk,
  "./devices/he-keyboard/sdk-adapter": sdkAdapter,
};

/** The files that the page reads at its start, by path. */
const DATA_FILES = Object.fromEntries(
  Object.entries(import.meta.glob<{ default: never }>("../../public/data/**/*.json", { eager: true })).map(
    ([path, { default: data }]) => [path.replace("../../public/", "./"), data],
  ),
);

/**
 * A lock for one page, because earlier pages may still have their devices. The browser's own lock would use
 * real time even if a test replaces the clock.
 */
function createLock() {
  let taken = false;
  const request = async (_name: string, _options: LockOptions, holder: LockGrantedCallback<unknown>) => {
    await Promise.resolve();
    if (taken) return holder(null);
    taken = true;
    try {
      return await holder({ name: "", mode: "exclusive" });
    } finally {
      taken = false;
    }
  };
  return { manager: { request } as Pick<LockManager, "request">, isFree: () => !taken };
}

/** Returns a function that waits until a keyboard has answered everything that was sent to it. */
function followWrites({ writeHardware }: HardwareWrite) {
  const underWay = new Set<Promise<unknown>>();
  const followed: HardwareWrite["writeHardware"] = (label, task) => {
    const write = writeHardware(label, task);
    underWay.add(write);
    void write.finally(() => underWay.delete(write));
    return write;
  };
  async function written(): Promise<void> {
    do {
      await Promise.all(underWay);
      // The page may do more with the answer.
      await nextTask();
    } while (underWay.size > 0);
  }
  return { writeHardware: followed, written };
}

/**
 * Opens a page for page tests, like `openTestPage` does, with everything that connects devices, and simulated
 * devices to plug in. The start is complete unless `started` says otherwise. The devices follow the clock
 * that the test has set.
 */
export async function openTestBench(
  parts: (studio: Studio) => PageParts = () => ({}),
  { started = true, ...benchOptions }: { started?: boolean } & Pick<BenchOptions, "clock"> = {},
) {
  const bench = new Bench({
    models: MODELS,
    ...(vi.isFakeTimers() && { clock: timerClock() }),
    ...benchOptions,
  });
  vi.spyOn(navigator, "hid", "get").mockReturnValue(bench.hid);
  const load = async (specifier: string) => MODULES[specifier] ?? importModule(specifier);
  const lock = createLock();
  let written = async () => {};

  const start = { loadFirmware: async () => {} } as StartUpSteps;
  const studio = openTestPage((studio) => {
    const writes = followWrites(createHardwareWrite(studio));
    written = writes.written;
    const { gates, progress } = createStartUpGates(studio);
    Object.assign(start, progress);
    return addParts(
      {
        core: { ...createActiveSdk(studio, createSdkLoader(load)), writeHardware: writes.writeHardware },
        connection: createConnections(studio, lock.manager),
        identity: createDeviceIdentity(studio),
        readIn: { ...createReadIn(studio), ...createModelSwitch(studio) },
        discovery: { ...createDeviceMemory(studio), ...createDiscovery(studio) },
        startUp: gates,
        linuxSetup: createLinuxSetup({ dom: studio.dom, log: () => {}, errorMessage: String }),
        modes: { applyLocalFirmwareValidationLayout: async () => false },
        workspaces: { refreshCloudProfilesBeforeDeviceApply: async () => false },
      },
      parts(studio),
    );
  });
  const readJson = async (path: string): Promise<unknown> => DATA_FILES[path];
  if (started) {
    await loadDataFiles(studio.state, readJson);
    await studio.page.readIn.setLayout(OV75_RILO_LAYOUT);
    start.settleLocalProfiles(true);
  }
  return {
    ...studio,
    bench,
    readJson,
    start,
    status: () => studio.dom.gateStatus.textContent,
    /** Clicks one control after the other, and waits until the keyboard has answered all of them. */
    press(...controls: readonly (Element | null)[]): Promise<void> {
      for (const control of controls) (control as HTMLElement).click();
      return written();
    },
    /** Returns the layout index of a key on the page. */
    indexOf: (code: string) => studio.state.layout?.keys.find((key) => key.code === code)?.index ?? -1,
    /** Returns true if another page could use the devices. */
    devicesAreFree: lock.isFree,
  };
}
