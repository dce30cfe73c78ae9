import type { HeWorkspace } from "../../he-workspace/workspace";
import type { DeviceRail } from "../../shell/device-rail";
import type { createEnhancedSelectController } from "../../ui/enhanced-select";
import type { createRangeFields } from "../../ui/range-fields";
import type { BackgroundMode } from "../background/background-mode";
import type { Connections } from "../connection";
import type { DeviceMemory } from "../discovery/device-memory";
import type { Discovery } from "../discovery/discovery";
import type { GateRoom } from "../gate";
import type { DeviceHub } from "../hub/device-hub";
import type { DeviceIdentity } from "../identity/device-identity";
import type { createLinuxSetup } from "../linux/setup";
import type { FirmwareValidation } from "../modes/firmware-validation";
import type { Local3dMode } from "../modes/local-3d-mode";
import type { RProPreview } from "../modes/r-pro-preview";
import type { Navigation } from "../navigation";
import type { ModelSwitch } from "../read-in/model-switch";
import type { ReadIn } from "../read-in/read-in";
import type { StartUpGates } from "../start-up/gates";
import type { CloudRefresh } from "../workspaces/cloud-refresh";
import type { HeadsetWorkspace } from "../workspaces/headset";
import type { KeyboardWorkspaces } from "../workspaces/keyboard";
import type { LateControllers } from "../workspaces/late-controllers";
import type { MouseWorkspace } from "../workspaces/mouse";
import type { ActiveSdk } from "./active-sdk";
import type { ActivityLog } from "./activity-log";
import type { ButtonFeedback } from "./button-feedback";
import type { FeatureControllers } from "./controllers";
import type { StudioDom } from "./dom";
import type { HardwareWrite } from "./hardware-write";
import type { StudioState } from "./state";

/**
 * Every function of the page that needs its state, in a room named after the folder that declares it, and the
 * page's controllers. To add a function, declare its interface next to its factory, add it to its room here,
 * and let `app.ts` build it. The compiler reports anything missing.
 */
export interface PageFunctions extends HeWorkspace, Partial<FeatureControllers> {
  readonly core: ActivityLog & ButtonFeedback & ActiveSdk & HardwareWrite;
  readonly connection: Connections;
  readonly identity: DeviceIdentity;
  readonly readIn: ReadIn & ModelSwitch;
  readonly discovery: DeviceMemory & Discovery;
  readonly startUp: StartUpGates;
  readonly gate: GateRoom;
  readonly navigation: Navigation;
  readonly hub: DeviceHub;
  readonly workspaces: KeyboardWorkspaces &
    Pick<LateControllers, "ensureControllerForModel"> &
    HeadsetWorkspace &
    MouseWorkspace &
    CloudRefresh;
  readonly modes: Local3dMode & RProPreview & FirmwareValidation;
  readonly background: BackgroundMode;
  readonly rail: DeviceRail;
  readonly selects: ReturnType<typeof createEnhancedSelectController>;
  readonly ranges: ReturnType<typeof createRangeFields>;
  readonly linuxSetup: ReturnType<typeof createLinuxSetup>;
}

/** The argument of the factories of page functions. */
export interface Studio {
  readonly state: StudioState;
  readonly dom: StudioDom;
  /**
   * Page functions call each other in circles. They meet here when they are called, and never import each
   * other.
   */
  readonly page: PageFunctions;
}

/** Creates the record that the factories get before its functions exist. Call `fill` once to add them. */
export function createPage(): { page: PageFunctions; fill: (functions: PageFunctions) => void } {
  let functions: PageFunctions | null = null;
  const page = new Proxy({} as PageFunctions, {
    get(_target, name) {
      if (!functions) throw new Error(`page.${String(name)} was used before the page was put together.`);
      return functions[name as keyof PageFunctions];
    },
  });
  return {
    page,
    fill(all) {
      if (functions) throw new Error("The page was put together twice.");
      // Controllers that load later are getters. Copy them as getters.
      functions = Object.freeze(
        Object.defineProperties({} as PageFunctions, Object.getOwnPropertyDescriptors(all)),
      );
    },
  };
}
