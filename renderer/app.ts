// The one place where the page is put together.
import { createSdkLoader } from "./device-sdk";
import { createDeviceRail } from "./shell/device-rail";
import { createActiveSdk } from "./studio/core/active-sdk";
import { createActivityLog } from "./studio/core/activity-log";
import { createButtonFeedback } from "./studio/core/button-feedback";
import { createDom } from "./studio/core/dom";
import { createHardwareWrite } from "./studio/core/hardware-write";
import { createPage, type Studio } from "./studio/core/page";
import { createStudioState } from "./studio/core/state";

const { page, fill } = createPage();
const studio: Studio = { state: createStudioState(), dom: createDom(), page };

fill({
  ...createActivityLog(studio),
  ...createButtonFeedback(studio),
  ...createActiveSdk(studio, createSdkLoader()),
  ...createHardwareWrite(studio),
  ...createDeviceRail(studio),
});

page.renderDeviceRail();
