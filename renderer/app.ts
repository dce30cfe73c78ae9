// The one place where the page is put together.

import { createActiveSdk } from "./core/active-sdk";
import { createActivityLog } from "./core/activity-log";
import { createButtonFeedback } from "./core/button-feedback";
import { createDom } from "./core/dom";
import { createHardwareWrite } from "./core/hardware-write";
import { createPage, type Studio } from "./core/page";
import { createStudioState } from "./core/state";
import { errorMessage } from "./core/texts";
import { nextTask } from "./devices/hid/next-task";
import {
  resolveRProReceivers,
  rProReceiverError,
  rProReceiverModel,
} from "./devices/r-pro-keyboard/r-pro-receiver";
import { createSdkLoader, importModule } from "./devices/sdk-loader";
import { createProfileController } from "./features/profiles";
import { createTypingTestController } from "./features/typing-test";
import { createCleanup } from "./he-workspace/cleanup";
import { createHeWorkspace } from "./he-workspace/workspace";
import { createDesktopUpdateController } from "./shell/desktop-updates";
import { createDeviceRail } from "./shell/device-rail";
import { createConnections } from "./studio/connection";
import { createDeviceMemory } from "./studio/discovery/device-memory";
import { createDiscovery } from "./studio/discovery/discovery";
import { bindEvents } from "./studio/events";
import {
  initCompatibleProductsCarousel,
  initFeatureAccordion,
  initLandingHeaderMenus,
} from "./studio/gate/landing-widgets";
import { createDeviceIdentity } from "./studio/identity/device-identity";
import { createLinuxSetup } from "./studio/linux/setup";
import { createFirmwareValidation } from "./studio/modes/firmware-validation";
import { createLocal3dMode } from "./studio/modes/local-3d-mode";
import { createRProPreviewMode } from "./studio/modes/r-pro-preview";
import { createModelSwitch } from "./studio/read-in/model-switch";
import { createReadIn } from "./studio/read-in/read-in";
import { createScreens } from "./studio/screens";
import { createStartUpGates } from "./studio/start-up/gates";
import { createLateFirmware } from "./studio/start-up/late-firmware";
import { startStudio } from "./studio/start-up/start-up";
import { wireMechanicalKeyboard } from "./studio/wiring/mechanical-keyboard";
import { wireHeadset, wireMouse } from "./studio/wiring/peripherals";
import { wireTypingTest } from "./studio/wiring/typing-test";
import { createLateControllers } from "./studio/workspaces/late-controllers";
import { holdFocusInDialogs } from "./ui/dialog-focus";
import { createEnhancedSelectController } from "./ui/enhanced-select";
import { createRangeFields } from "./ui/range-fields";
import { initScrollFade } from "./ui/scroll-fade";

/**
 * Puts the page together, in several tasks, so that none blocks the browser. Calls `buttonsWork` as soon as the user
 * can click.
 */
export async function openStudio(buttonsWork: () => void): Promise<void> {
  // `page` is handed out while it's still empty, and `fill` supplies its parts further down. The
  // functions called until then may keep `studio`, but can use the parts of `page` only in code
  // that runs later. That's why the range fields get `triggerUnitMm` wrapped in a function.
  const { page, fill } = createPage();
  const dom = createDom();
  const studio: Studio = { state: createStudioState(), dom, page };
  // Kept in a variable because the Linux setup needs `log` while the parts are still being built,
  // when `page.core` can't be used yet. Both share this one log.
  const activityLog = createActivityLog(studio);
  // Each function here loads one device family's code on demand, so that the start of the page
  // doesn't wait for it. Code and style sheets load in parallel, and the controller is created
  // only once all of them have arrived. If one fails, the function rejects and no controller is
  // created.
  const late = createLateControllers({
    async gamepad() {
      const [controller] = await Promise.all([
        import("./features/gamepad"),
        import("./styles-keyboards.css"),
      ]);
      return controller.createGamepadController(studio);
    },
    async headset() {
      const [controller] = await Promise.all([
        import("./features/headset"),
        import("./styles-device-pages.css"),
      ]);
      return controller.createOvCordaController(wireHeadset(studio));
    },
    async mechanical() {
      // The destructuring takes only the first result, so the module with the controller has to
      // stay first in the list. The style sheets are loaded just for their effect.
      const [controller] = await Promise.all([
        import("./features/mechanical-keyboard"),
        import("./styles-keyboards.css"),
        import("./styles-mechanical-keyboards.css"),
      ]);
      return controller.createMechanicalKeyboardController(wireMechanicalKeyboard(studio));
    },
    async mouse() {
      const [controller] = await Promise.all([
        import("./features/mouse"),
        import("./styles-device-pages.css"),
      ]);
      return controller.createTormakMouseController(wireMouse(studio));
    },
  });
  // The wiring is imported inside the callback, so the firmware code isn't part of what the page
  // needs to open.
  const firmware = createLateFirmware(studio, async () => {
    const wiring = await import("./studio/wiring/firmware");
    return wiring.startFirmware(studio);
  });
  // This has two sides: `gates` becomes a part of the page, while `progress` goes only to
  // `startStudio` at the end.
  const startUp = createStartUpGates(studio);
  const screens = createScreens(studio);

  // The order of the entries matters, because a later one replaces an earlier one of the same
  // name. `workspaces` has to follow `...screens`: it repeats the screens' own workspace functions
  // and adds `ensureControllerForModel`. The other way round, that function would be lost.
  fill({
    core: {
      ...activityLog,
      ...createButtonFeedback(studio),
      ...createActiveSdk(studio, createSdkLoader()),
      ...createHardwareWrite(studio),
    },
    connection: createConnections(studio),
    identity: createDeviceIdentity(studio),
    readIn: { ...createReadIn(studio), ...createModelSwitch(studio) },
    discovery: { ...createDeviceMemory(studio), ...createDiscovery(studio) },
    startUp: startUp.gates,
    modes: {
      ...createLocal3dMode(),
      ...createFirmwareValidation(studio),
      ...createRProPreviewMode(studio, importModule),
    },
    ...screens,
    workspaces: { ...screens.workspaces, ensureControllerForModel: late.ensureControllerForModel },
    ...createHeWorkspace(studio, () => import("./keyboard-3d/keyboard-viewer")),
    cleanup: createCleanup(studio),
    // A getter, like the ones for the other late controllers, because the controller may arrive
    // long after this object was built. A plain value would stay what it was at this moment. For
    // the same reason, don't copy this object with a spread, which reads each getter once.
    get firmware() {
      return firmware.controller();
    },
    get gamepad() {
      return late.controllers.gamepad;
    },
    profiles: createProfileController(studio),
    get headset() {
      return late.controllers.headset;
    },
    get mechanical() {
      return late.controllers.mechanical;
    },
    get mouse() {
      return late.controllers.mouse;
    },
    rProReceivers: { resolveRProReceivers, rProReceiverModel, rProReceiverError },
    typingTest: createTypingTestController(wireTypingTest(studio)),
    rail: createDeviceRail(studio),
    selects: createEnhancedSelectController(),
    ranges: createRangeFields({ triggerUnitMm: () => page.trigger.triggerUnitMm() }),
    linuxSetup: createLinuxSetup({ dom, log: activityLog.log, errorMessage }),
  });
  // Ends the task, so that the browser can paint and handle input before the next group of steps.
  // All parts of the page have to be in place by here, because the steps below use them.
  await nextTask();

  page.rail.render();
  initLandingHeaderMenus();
  initCompatibleProductsCarousel();
  initFeatureAccordion();
  initScrollFade();
  holdFocusInDialogs();
  // The cleanup slot may be empty, in which case this step is skipped.
  page.cleanup?.syncCleanupMode();
  // Listeners are added only after `fill`, because their actions reach the controllers through
  // `page`.
  bindEvents(studio);
  await nextTask();

  page.hardwareProfile.installVo61FieldDiagnostics();
  page.selects.enhanceAll();
  page.ranges.syncRangeProgress();
  page.linuxSetup.syncLinuxSupport();
  // The result isn't kept: the controller gets its button and the log here, and no other part of
  // the page calls it.
  createDesktopUpdateController({ button: dom.desktopUpdateBadge, log: page.core.log });
  await nextTask();

  // Not awaited, so the buttons count as working while the start-up is still going on. The promise
  // of `openStudio` doesn't wait for it either.
  void startStudio(studio, { ...startUp.progress, loadFirmware: firmware.loadFirmware });
  buttonsWork();
  // `npm run bench` measures until here.
  performance.mark("usable");
}
