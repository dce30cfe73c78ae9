import shippedPage from "virtual:studio-page";
import { createDeviceRail } from "../shell/device-rail";
import { createEnhancedSelectController } from "../ui/enhanced-select";
import { createBackgroundMode } from "./background/background-mode";
import { createActivityLog } from "./core/activity-log";
import { createDom } from "./core/dom";
import { createPage, type PageFunctions, type Studio } from "./core/page";
import { createStudioState } from "./core/state";
import type { DeviceDiscoveryRecord } from "./discovery/discovery";
import { createChooserBeacons } from "./gate/chooser-beacons";
import { createConnectionStatus } from "./gate/connection-status";
import { createGate } from "./gate/gate";
import { createDeviceHub } from "./hub/device-hub";
import { createTestModes } from "./modes/test-modes";
import { createFamilySwitch } from "./navigation/family-switch";
import { createLayoutSelect } from "./navigation/layout-select";
import { createRouteSync } from "./navigation/route-sync";
import { createSurfaces } from "./navigation/surfaces";
import { createWorkspaceTabs } from "./navigation/workspace-tabs";
import { createHeadsetWorkspace } from "./workspaces/headset";
import { createKeyboardWorkspaces } from "./workspaces/keyboard";
import { createMouseWorkspace } from "./workspaces/mouse";

export const NOTHING_FOUND: DeviceDiscoveryRecord = {
  peripheralsFound: false,
  keyboardSearching: false,
  keyboardEntry: null,
  peripheralEntries: [],
};

/**
 * For page tests: the shipped page with everything that moves a person around it, and no devices. What a test
 * is about it hands in. The address is a plain variable, since the test runner needs the real one.
 */
export function openTestPage(parts: Partial<PageFunctions> = {}): Studio & { route: () => string } {
  const shipped = new DOMParser().parseFromString(shippedPage, "text/html").body;
  document.body.replaceWith(document.importNode(shipped, true));

  let route: "/" | "/devices" = "/";
  const { page, fill } = createPage();
  const studio: Studio = { state: createStudioState(), dom: createDom(), page };
  fill({
    ...createActivityLog(studio),
    rail: createDeviceRail(studio),
    selects: createEnhancedSelectController(),
    ...createTestModes(() => new URL("https://studio.test/")),
    appRoutePath: () => route,
    writeAppRoute: (next) => {
      route = next;
    },
    ...createRouteSync(studio),
    ...createSurfaces(studio),
    ...createFamilySwitch(studio),
    ...createWorkspaceTabs(studio),
    ...createLayoutSelect(studio),
    ...createGate(studio),
    ...createChooserBeacons(studio),
    ...createConnectionStatus(studio),
    ...createDeviceHub(studio),
    ...createKeyboardWorkspaces(studio),
    ...createHeadsetWorkspace(studio),
    ...createMouseWorkspace(studio),
    ...createBackgroundMode(studio),

    deviceDiscovery: NOTHING_FOUND,
    rememberConnectedDeviceCards: () => {},
    keyboardSwitchBlockedReason: () => "",
    anyStudioDeviceConnected: () => studio.state.connected,
    deviceDisplayName: () => "Keyboard",
    layoutDisplayName: () => "Keyboard",
    peripheralConnectSettled: async () => {},
    waitForLocalProfiles: async () => true,
    syncLocalFirmwareValidationTargetForLayout: () => {},
    ...parts,
  } as PageFunctions);
  return { ...studio, route: () => route };
}
