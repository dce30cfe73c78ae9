import { beforeEach, expect, test, vi } from "vitest";
import { createHardwareWrite } from "./hardware-write";
import { testStudio } from "./test/studio";

const log = vi.fn();
const hasDevice = vi.fn();
const studio = testStudio({ page: { core: { log, hasDevice, syncSdkDeviceIdentity: () => {} } } });
const { writeHardware } = createHardwareWrite(studio);
const verified = { key: "a", signatures: { triggers: "b" } };

beforeEach(() => {
  log.mockClear();
  studio.state.hardwareProfile = verified;
});

test("without a keyboard nothing is sent, and verified settings are kept", async () => {
  hasDevice.mockReturnValue(false);
  const task = vi.fn();
  expect(await writeHardware("Trigger", task)).toBeNull();
  expect(task).not.toHaveBeenCalled();
  expect(log).toHaveBeenCalledExactlyOnceWith("Trigger staged", "Connect a keyboard to sync.");
  expect(studio.state.hardwareProfile).toBe(verified);
});

test.each([
  ["a result", () => false, false, ["Trigger synced"]],
  ["a failure", () => Promise.reject(new Error("busy")), null, ["Trigger failed", "busy"]],
])(
  "with a keyboard, %s is reported, and its settings have to be verified again",
  async (_name, task, result, entry) => {
    hasDevice.mockReturnValue(true);
    expect(await writeHardware<unknown>("Trigger", task)).toBe(result);
    expect(log).toHaveBeenCalledExactlyOnceWith(...entry);
    expect(studio.state.hardwareProfile.signatures).toBeNull();
  },
);
