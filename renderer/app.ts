// The one place where the page is put together.
import { createSdkLoader } from "./device-sdk";
import { createDeviceRail } from "./shell/device-rail";
import { createActiveSdk } from "./studio/core/active-sdk";
import { createActivityLog } from "./studio/core/activity-log";
import { createButtonFeedback } from "./studio/core/button-feedback";
import { createDom } from "./studio/core/dom";
import { createHardwareWrite } from "./studio/core/hardware-write";
import { createPage, type PageFunctions, type Studio } from "./studio/core/page";
import { createStudioState } from "./studio/core/state";
import { errorMessage } from "./studio/core/texts";
import { bindShellEvents } from "./studio/events/shell";
import {
  initCompatibleProductsCarousel,
  initFeatureAccordion,
  initLandingHeaderMenus,
} from "./studio/gate/landing-widgets";
import { createLinuxSetup } from "./studio/linux-setup";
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
  rail: createDeviceRail(studio),
  selects: createEnhancedSelectController(),
  ranges: createRangeFields({
    triggerUnitMm: () => LEGACY_TRIGGER_UNIT_MM,
    invalidateTriggerThresholds: () => {},
  }),
  linuxSetup: createLinuxSetup({ dom, log: activityLog.log, errorMessage }),
} as PageFunctions);

page.rail.render();
initLandingHeaderMenus();
initCompatibleProductsCarousel();
initFeatureAccordion();
initScrollFade();
holdFocusInDialogs();
bindShellEvents(studio);
page.selects.enhanceAll();
page.ranges.syncRangeProgress();
page.linuxSetup.syncLinuxSupport();
