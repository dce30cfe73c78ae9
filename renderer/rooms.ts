import type { HeWorkspace } from "./he-workspace/workspace";
import type { DeviceRail } from "./shell/device-rail";
import type { BackgroundMode } from "./studio/background/background-mode";
import type { Connections } from "./studio/connection";
import type { DeviceMemory } from "./studio/discovery/device-memory";
import type { Discovery } from "./studio/discovery/discovery";
import type { GateRoom } from "./studio/gate";
import type { DeviceHub } from "./studio/hub/device-hub";
import type { DeviceIdentity } from "./studio/identity/device-identity";
import type { createLinuxSetup } from "./studio/linux/setup";
import type { FirmwareValidation } from "./studio/modes/firmware-validation";
import type { Local3dMode } from "./studio/modes/local-3d-mode";
import type { RProPreview } from "./studio/modes/r-pro-preview";
import type { Navigation } from "./studio/navigation";
import type { ModelSwitch } from "./studio/read-in/model-switch";
import type { ReadIn } from "./studio/read-in/read-in";
import type { StartUpGates } from "./studio/start-up/gates";
import type { CloudRefresh } from "./studio/workspaces/cloud-refresh";
import type { HeadsetWorkspace } from "./studio/workspaces/headset";
import type { KeyboardWorkspaces } from "./studio/workspaces/keyboard";
import type { LateControllers } from "./studio/workspaces/late-controllers";
import type { MouseWorkspace } from "./studio/workspaces/mouse";
import type { createEnhancedSelectController } from "./ui/enhanced-select";
import type { createRangeFields } from "./ui/range-fields";

/**
 * The rooms of the page's functions, each named after the folder that declares them. To add a function, declare its
 * interface next to its factory, add it to its room here, and let `app.ts` build it. The compiler reports anything
 * missing. `core/page.ts` lies below all these folders and imports none of them, so that each can import it.
 */
declare module "./core/page" {
  interface PageFunctions extends HeWorkspace {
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
}
