/*
 * Builds a page inside the test runner's own document: shipped markup, real state and screens, and
 * fixed answers for whatever would reach a device or the address bar. The parts find each other
 * through the shared `studio`, which their factories receive before `fill` has run, so they may
 * use functions of the page only later, when called. The order of the spreads matters: a later
 * part replaces an earlier one of the same name, and the test's own parts come last.
 */
import shippedPage from "virtual:studio-page";
import { createHeWorkspace } from "../he-workspace/workspace";
import { createDeviceRail } from "../shell/device-rail";
import { createEnhancedSelectController } from "../ui/enhanced-select";
import { createRangeFields } from "../ui/range-fields";
import { createActivityLog } from "./core/activity-log";
import { createButtonFeedback } from "./core/button-feedback";
import { createDom } from "./core/dom";
import { createPage, type PageFunctions, type Studio } from "./core/page";
import { createStudioState } from "./core/state";
import type { DeviceDiscoveryRecord } from "./discovery/discovery";
import { createTestModes } from "./modes/test-modes";
import { createScreens } from "./screens";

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
export function openTestPage(
  parts: Partial<PageFunctions> | ((studio: Studio) => Partial<PageFunctions>) = {},
): Studio & { route: () => string } {
  const shipped = new DOMParser().parseFromString(shippedPage, "text/html").body;
  // The parsed nodes belong to the parser's document, so a deep copy is imported. This comes
  // before `createDom`, so that elements are looked up in the new body.
  document.body.replaceWith(document.importNode(shipped, true));

  let route: "/" | "/devices" = "/";
  const { page, fill } = createPage();
  const studio: Studio = { state: createStudioState(), dom: createDom(), page };
  fill({
    ...createActivityLog(studio),
    ...createButtonFeedback(studio),
    rail: createDeviceRail(studio),
    selects: createEnhancedSelectController(),
    ranges: createRangeFields({ triggerUnitMm: () => page.triggerUnitMm() }),
    ...createTestModes(() => new URL("https://studio.test/")),
    // Both functions share the local `route`, so a written route is what the next read returns.
    appRoutePath: () => route,
    writeAppRoute: (next) => {
      route = next;
    },
    ...createScreens(studio),
    ...createHeWorkspace(studio, null),

    deviceDiscovery: NOTHING_FOUND,
    rememberConnectedDeviceCards: () => {},
    keyboardConnectionsInFlight: () => 0,
    keyboardSwitchBlockedReason: () => "",
    anyStudioDeviceConnected: () => studio.state.connected,
    deviceDisplayName: () => "Keyboard",
    layoutDisplayName: () => "Keyboard",
    peripheralConnectSettled: async () => {},
    waitForLocalProfiles: async () => true,
    syncLocalFirmwareValidationTargetForLayout: () => {},
    ensureControllerForModel: async () => {},
    loadFirmware: async () => {},
    ...(typeof parts === "function" ? parts(studio) : parts),
  } as PageFunctions);
  // A function, because a plain value would stay at the route of this moment.
  return { ...studio, route: () => route };
}
