import shippedPage from "virtual:studio-page";
import { createActivityLog } from "../../core/activity-log";
import { createButtonFeedback } from "../../core/button-feedback";
import { createDom } from "../../core/dom";
import { createPage, type PageFunctions, type Studio } from "../../core/page";
import { createStudioState } from "../../core/state";
import { addParts, type PageParts } from "../../core/test/studio";
import type { LoadViewerModule } from "../../he-workspace/view/viewer";
import { createHeWorkspace } from "../../he-workspace/workspace";
import { createDeviceRail } from "../../shell/device-rail";
import { createEnhancedSelectController } from "../../ui/enhanced-select";
import { createRangeFields } from "../../ui/range-fields";
import type { DeviceDiscoveryRecord } from "../discovery/discovery";
import { createLocal3dMode } from "../modes/local-3d-mode";
import { createScreens } from "../screens";

/**
 * The result of a search without any device. Every page opened here gets this same object, so
 * build a variant from a copy instead of changing it in place.
 */
export const NOTHING_FOUND: DeviceDiscoveryRecord = {
  peripheralsFound: false,
  keyboardSearching: false,
  keyboardEntry: null,
  peripheralEntries: [],
};

/**
 * Opens the real page for page tests, with its navigation but without devices. Without a 3D viewer, keyboards
 * are shown flat. Tests pass in the parts that they are about. The address is a plain variable, because the
 * test runner needs the real one.
 */
export function openTestPage(
  parts: PageParts | ((studio: Studio) => PageParts) = {},
  loadViewer: LoadViewerModule | null = null,
): Studio & { route: () => string } {
  // The parser builds a document of its own, so the body has to be imported, with `true` for its
  // whole content.
  const shipped = new DOMParser().parseFromString(shippedPage, "text/html").body;
  document.body.replaceWith(document.importNode(shipped, true));

  let route: "/" | "/devices" = "/";
  const { page, fill } = createPage();
  const studio: Studio = { state: createStudioState(), dom: createDom(), page };
  fill(
    addParts<PageParts>(
      {
        core: { ...createActivityLog(studio), ...createButtonFeedback(studio) },
        rail: createDeviceRail(studio),
        selects: createEnhancedSelectController(),
        ranges: createRangeFields({ triggerUnitMm: () => page.trigger.triggerUnitMm() }),
        modes: {
          ...createLocal3dMode(() => new URL("https://studio.test/")),
          // Must stay below the spread, because the later entry of the same name wins.
          syncLocalFirmwareValidationTargetForLayout: () => {},
        },
        ...createHeWorkspace(studio, loadViewer),
      },
      createScreens(studio),
      {
        navigation: {
          appRoutePath: () => route,
          writeAppRoute: (next) => {
            route = next;
          },
        },
        discovery: {
          deviceDiscovery: NOTHING_FOUND,
          rememberConnectedDeviceCards: () => {},
          peripheralConnectSettled: async () => {},
        },
        connection: {
          keyboardConnectionsInFlight: () => 0,
          keyboardSwitchBlockedReason: () => "",
          // Read from the state at each call, so a test that connects a keyboard changes the
          // answer.
          anyStudioDeviceConnected: () => studio.state.connected,
        },
        readIn: { checkLater: () => {}, changesChecked: async () => true },
        identity: { deviceDisplayName: () => "Keyboard", layoutDisplayName: () => "Keyboard" },
        startUp: { waitForLocalProfiles: async () => true },
        workspaces: { ensureControllerForModel: async () => {} },
      },
      typeof parts === "function" ? parts(studio) : parts,
    ) as PageFunctions,
  );
  // The spread copies references: tests share `state`, `dom` and `page` with the modules. The
  // route is a function because a copied value would remain "/" after `writeAppRoute("/devices")`.
  return { ...studio, route: () => route };
}
