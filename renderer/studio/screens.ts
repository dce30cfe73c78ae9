import { createBackgroundMode } from "./background/background-mode";
import type { Studio } from "./core/page";
import { createChooserBeacons } from "./gate/chooser-beacons";
import { createConnectionStatus } from "./gate/connection-status";
import { createGate } from "./gate/gate";
import { createDeviceHub } from "./hub/device-hub";
import { createFamilySwitch } from "./navigation/family-switch";
import { createLayoutSelect } from "./navigation/layout-select";
import { createRouteSync } from "./navigation/route-sync";
import { createSurfaces } from "./navigation/surfaces";
import { createWorkspaceTabs } from "./navigation/workspace-tabs";
import { createCloudRefresh } from "./workspaces/cloud-refresh";
import { createHeadsetWorkspace } from "./workspaces/headset";
import { createKeyboardWorkspaces } from "./workspaces/keyboard";
import { createMouseWorkspace } from "./workspaces/mouse";

/** The gate, the device library, the page of each device family, and the ways between them. */
export function createScreens(studio: Studio) {
  return {
    gate: { ...createGate(studio), ...createChooserBeacons(studio), ...createConnectionStatus(studio) },
    navigation: {
      ...createRouteSync(studio),
      ...createSurfaces(studio),
      ...createFamilySwitch(studio),
      ...createWorkspaceTabs(studio),
      ...createLayoutSelect(studio),
    },
    hub: createDeviceHub(studio),
    workspaces: {
      ...createKeyboardWorkspaces(studio),
      ...createHeadsetWorkspace(studio),
      ...createMouseWorkspace(studio),
      ...createCloudRefresh(studio),
    },
    background: createBackgroundMode(studio),
  };
}
