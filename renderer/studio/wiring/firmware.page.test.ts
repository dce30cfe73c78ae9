/*
 * Runs the firmware controller against a page whose requests fail at first and succeed later, and
 * watches the update button, the recovery button and the status text. The replaced clock advances
 * throughout the test, so the ten seconds between two requests for the list pass quickly.
 */
import { afterEach, expect, test, vi } from "vitest";
import { answerFirmware } from "../../../simulator/he-keyboard/update-files";
import type { FirmwareController } from "../../core/controllers";
import { openProfilesDesk } from "../../features/profiles/test/profiles-desk";
import { createFirmwareValidation } from "../modes/firmware-validation";
import { passTimeAtOnce } from "../test/time";
import { startFirmware } from "./firmware";

passTimeAtOnce();
afterEach(() => void vi.restoreAllMocks());

test("if the list of images can't be loaded at first, the update is offered as soon as it can", async () => {
  let isOnline = false;
  vi.spyOn(globalThis, "fetch").mockImplementation(async (file) => {
    // Offline, `answer` is false and the request is rejected like a lost connection. The same
    // happens online if there is no answer for a file.
    const answer = isOnline && (await answerFirmware(String(file)));
    return answer || Promise.reject(new TypeError("Failed to fetch"));
  });
  let firmware: FirmwareController | undefined;
  const desk = await openProfilesDesk((studio) => ({
    modes: createFirmwareValidation(studio),
    // A getter, because the controller can only be created from the desk that is opened here.
    get firmware() {
      return firmware;
    },
  }));
  firmware = await startFirmware(desk);
  const { dom, bench, page } = desk;
  await bench.plug("VE75VIRADU", { firmware: "3.21.08" });
  bench.choose("VE75VIRADU");
  await page.connection.connectDevice();
  expect(dom.firmwareUpdateDescription.textContent).toMatch(/^Studio couldn't load its list of firmware/);
  expect([dom.firmwareUpdateButton.disabled, dom.gateFirmwareRecoveryButton.disabled]).toEqual([true, true]);

  isOnline = true;
  await expect.poll(() => dom.firmwareUpdateStatus.textContent).toBe("Update available");
  expect([dom.firmwareUpdateButton.disabled, dom.gateFirmwareRecoveryButton.disabled]).toEqual([
    false,
    false,
  ]);
});
