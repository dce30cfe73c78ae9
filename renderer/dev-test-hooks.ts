import type { TestHooksContext } from "./studio/wiring/test-hooks";
import { controllerModeHooks } from "./test-hooks/controller-mode";

/**
 * What a program that drives the page can do in it without a keyboard and without an account. Scenarios run the page's
 * own functions on keyboards and accounts of their own, and tell what came of it; await one before the next.
 */
export function createTestHooks(context: TestHooksContext) {
  const controller = controllerModeHooks(context);
  return {
    setLayout: context.setLayout,
    showGamepadOverlay: controller.showGamepadOverlay,
    setMode: controller.setMode,
    snapshot: controller.snapshot,
    presets: controller.presets,
    selectKeyByCode: controller.selectKeyByCode,
    mapSelectedTo: controller.mapSelectedTo,
    resetSelectedKey: controller.resetSelectedKey,
  };
}
