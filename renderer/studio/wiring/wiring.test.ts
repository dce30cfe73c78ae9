/*
 * Checks how the mechanical keyboard's runAction treats a control and a result, using a page built
 * from stubs.
 */
import { expect, test, vi } from "vitest";
import { testStudio } from "../../core/test/studio";
import { wireMechanicalKeyboard } from "./mechanical-keyboard";

const ports = (parts: object = {}) => {
  const page = { core: { log: vi.fn() }, identity: { layoutDisplayName: () => "OVR87" }, ...parts };
  return testStudio({ page });
};

test("a failed action is reported, and its control can be used again", async () => {
  const studio = ports();
  const { runAction } = wireMechanicalKeyboard(studio).ports;
  const control = { disabled: false };
  const failing = runAction(control, () => Promise.reject(new Error("no answer")));
  // Checked before the await, because the control must be disabled while the action is still
  // running.
  expect(control.disabled).toBe(true);
  expect(await failing).toBe(false);
  expect(control.disabled).toBe(false);
  expect(studio.page.core.log).toHaveBeenCalledWith("OVR87 action failed", "no answer");
  // Without a control the action still runs, and its own result is returned.
  expect(await runAction(null, () => "done")).toBe("done");
});
