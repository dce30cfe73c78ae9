/*
 * Joins the key map's page functions to a simulated keyboard, so that a test can stage actions on
 * the page and look at what the device itself stores. The SDK, hardware write, identity and key
 * map parts are real and are created from one studio, whose state they share; drawing is mocked.
 * The state gets its layout and manager first, then the parts are added, then the manager is
 * prepared, and only then is the device data read.
 */
import { vi } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import { createActiveSdk } from "../../../core/active-sdk";
import { createHardwareWrite } from "../../../core/hardware-write";
import type { Studio } from "../../../core/page";
import type { KeyMapUpdate } from "../../../core/state/keys";
import { addParts, testStudio } from "../../../core/test/studio";
import type { HIDManager } from "../../../devices/he-keyboard/board-sdk/manager";
import { connect } from "../../../devices/he-keyboard/board-sdk/test/connect";
import { Color, Key } from "../../../devices/he-keyboard/board-sdk/values";
import { prepareManager, syncDeviceIdentity } from "../../../devices/he-keyboard/sdk-adapter";
import { createDeviceIdentity } from "../../../studio/identity/device-identity";
import { remapKeyByCode } from "../../keys/library";
import { stateWithLayout } from "../../keys/test/state";
import { createKeymap } from "..";

export interface KeymapDesk extends Studio {
  readonly keyboard: DeviceHandle;
  manager: HIDManager;
  /** Plugs the keyboard in again and opens it like a new connection. */
  replug(): Promise<void>;
  /** Messages for the user, oldest first. */
  logged: string[];
  /**
   * Returns the layout index of the first key with this code, or -1 if the layout has none.
   */
  indexOf(code: string): number;
  /** Selects keys in the key map section. */
  select(...codes: string[]): void;
  /** Selects keys and stages an action for them. */
  stage(action: string, ...codes: string[]): boolean;
  /** Returns updates that give keys actions, from the codes of both. */
  to(actions: Record<string, string>): KeyMapUpdate[];
  /** Returns what the keyboard itself stores for a key: four bytes for each layer. */
  stored(code: string): { base: number[]; fn: number[] };
}

/** For tests: connects a simulated keyboard, and returns the key map's page functions with it. */
export async function openKeymapDesk(modelKey: string, options: PlugOptions = {}): Promise<KeymapDesk> {
  const { desk, manager } = await connect(modelKey, options);
  const logged: string[] = [];
  const studio = testStudio();
  const { state, page } = studio;
  // Fills the existing object instead of replacing it, because the parts below are created from
  // the studio that holds it.
  Object.assign(state, stateWithLayout(modelKey), {
    manager,
    connected: true,
    sdk: { module: "", exports: { Key, Color }, adapter: { prepareManager, syncDeviceIdentity } },
  });
  addParts(page, {
    core: {
      log: (message: string, detail = "") => logged.push(detail ? `${message}: ${detail}` : message),
      ...createActiveSdk(studio, vi.fn()),
      ...createHardwareWrite(studio),
    },
    identity: createDeviceIdentity(studio),
    keymap: { ...createKeymap(studio), renderRemapPalette: vi.fn(), renderKeyGroups: vi.fn() },
    heWorkspace: { renderKeyboard: vi.fn() },
    readIn: {
      checkLater: vi.fn(),
      changesChecked: async () => true,
      readSettings: () => ({ complete: false, groups: new Set() }),
    },
  });
  prepareManager(manager, {
    getLayoutName: () => state.layoutName,
    getFirmwareModel: page.identity.connectedFirmwareAddressModel,
  });
  state.deviceData = await manager.initData();
  const indexOf = (code: string) => state.layout?.keys.find((key) => key.code === code)?.index ?? -1;
  // Searches only the library, not the layout, and throws, so that a mistyped action fails the
  // test at once.
  const actionNamed = (code: string) => {
    const action = remapKeyByCode(state, code);
    if (!action) throw new Error(`The library has no "${code}".`);
    return action;
  };
  const select = (...codes: string[]) => {
    state.activeTab = "keymap";
    state.selected = new Set(codes.map(indexOf));
  };
  return {
    ...studio,
    // Read from the desk on each access, so a handle that the desk replaces isn't kept here.
    // Spreading or destructuring the result keeps the handle of that moment.
    get keyboard() {
      return desk.keyboard;
    },
    manager,
    async replug() {
      // Plugs in only if the bench is empty. A keyboard that is still there is just opened again.
      if (desk.bench.devices().length === 0) await desk.plug(modelKey, options);
      await manager.openDevice(desk.device);
    },
    logged,
    indexOf,
    select,
    stage(action, ...codes) {
      // Must come first, since staging works on the selected keys.
      select(...codes);
      return page.keymap.stageRemapForSelection(actionNamed(action), "Not staged");
    },
    to: (actions) =>
      Object.entries(actions).map(([code, action]) => ({
        index: indexOf(code),
        mapping: actionNamed(action),
      })),
    stored(code) {
      // Reads the simulator's memory, not the page's state, so a change that never reached the
      // keyboard doesn't show here.
      const { keys } = desk.keyboard.memory() as Memory;
      const { base = [], fn = [] } = keys[code] ?? {};
      return { base, fn };
    },
  };
}
