// The one place where the page is put together.
import { createSdkLoader, importModule } from "./device-sdk";
import { createDeviceRail } from "./shell/device-rail";
import { createBackgroundMode } from "./studio/background/background-mode";
import { createConnection } from "./studio/connection/connect-device";
import { createHidTabLock } from "./studio/connection/hid-tab-lock";
import { createReconnection } from "./studio/connection/reconnect";
import { createSessionEnd } from "./studio/connection/session-end";
import { createActiveSdk } from "./studio/core/active-sdk";
import { createActivityLog } from "./studio/core/activity-log";
import { createButtonFeedback } from "./studio/core/button-feedback";
import { createDom } from "./studio/core/dom";
import { createHardwareWrite } from "./studio/core/hardware-write";
import { createPage, type Studio } from "./studio/core/page";
import { createStudioState } from "./studio/core/state";
import { errorMessage } from "./studio/core/texts";
import { createDeviceMemory } from "./studio/discovery/device-memory";
import { createDiscovery } from "./studio/discovery/discovery";
import { bindEvents } from "./studio/events";
import { createChooserBeacons } from "./studio/gate/chooser-beacons";
import { createConnectionStatus } from "./studio/gate/connection-status";
import { createGate } from "./studio/gate/gate";
import {
  initCompatibleProductsCarousel,
  initFeatureAccordion,
  initLandingHeaderMenus,
} from "./studio/gate/landing-widgets";
import { createDeviceHub } from "./studio/hub/device-hub";
import { createDeviceIdentity } from "./studio/identity/device-identity";
import { createLinuxSetup } from "./studio/linux-setup";
import { createFirmwareValidation } from "./studio/modes/firmware-validation";
import { createRProPreviewMode } from "./studio/modes/r-pro-preview";
import { createTestModes } from "./studio/modes/test-modes";
import { createFamilySwitch } from "./studio/navigation/family-switch";
import { createLayoutSelect } from "./studio/navigation/layout-select";
import { createRouteSync } from "./studio/navigation/route-sync";
import { createRoutes } from "./studio/navigation/routes";
import { createSurfaces } from "./studio/navigation/surfaces";
import { createWorkspaceTabs } from "./studio/navigation/workspace-tabs";
import { createModelSwitch } from "./studio/read-in/model-switch";
import { createReadIn } from "./studio/read-in/read-in";
import { createStartUpGates } from "./studio/start-up/gates";
import { startStudio } from "./studio/start-up/start-up";
import { createCloudRefresh } from "./studio/workspaces/cloud-refresh";
import { createHeadsetWorkspace } from "./studio/workspaces/headset";
import { createKeyboardWorkspaces } from "./studio/workspaces/keyboard";
import { createMouseWorkspace } from "./studio/workspaces/mouse";
import { LEGACY_TRIGGER_UNIT_MM } from "./trigger-units";
import { holdFocusInDialogs } from "./ui/dialog-focus";
import { createEnhancedSelectController } from "./ui/enhanced-select";
import { createRangeFields } from "./ui/range-fields";
import { initScrollFade } from "./ui/scroll-fade";

const { page, fill } = createPage();
const dom = createDom();
const studio: Studio = { state: createStudioState(), dom, page };
const activityLog = createActivityLog(studio);

fill({
  ...activityLog,
  ...createButtonFeedback(studio),
  ...createActiveSdk(studio, createSdkLoader()),
  ...createHardwareWrite(studio),

  ...createHidTabLock(studio),
  ...createDeviceIdentity(studio),
  ...createConnection(studio),
  ...createSessionEnd(studio),
  ...createReconnection(studio),
  ...createReadIn(studio),
  ...createModelSwitch(studio),
  ...createDeviceMemory(studio),
  ...createDiscovery(studio),
  ...createStartUpGates(studio),

  ...createTestModes(),
  ...createFirmwareValidation(studio),
  ...createRProPreviewMode(studio, importModule),
  ...createRoutes(),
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
  ...createCloudRefresh(studio),
  ...createBackgroundMode(studio),

  rail: createDeviceRail(studio),
  selects: createEnhancedSelectController(),
  ranges: createRangeFields({
    triggerUnitMm: () => LEGACY_TRIGGER_UNIT_MM,
    invalidateTriggerThresholds: () => {},
  }),
  linuxSetup: createLinuxSetup({ dom, log: activityLog.log, errorMessage }),
});

page.rail.render();
initLandingHeaderMenus();
initCompatibleProductsCarousel();
initFeatureAccordion();
initScrollFade();
holdFocusInDialogs();
bindEvents(studio);
page.selects.enhanceAll();
page.ranges.syncRangeProgress();
page.linuxSetup.syncLinuxSupport();
void startStudio(studio);
