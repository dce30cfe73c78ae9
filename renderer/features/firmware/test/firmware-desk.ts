/*
 * Opens the page with the firmware feature wired to simulated keyboards, so that tests can act as
 * a user would. Local storage and the saved update session are cleared first and `fetch` is
 * replaced before the page is built, so neither an earlier test nor a real download can reach it.
 * The result extends the profiles desk with views of the shared update state and with helpers that
 * connect a keyboard and press the dialog's button.
 */
import { expect, vi } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import { answerFirmware } from "../../../../simulator/he-keyboard/update-files";
import { createCleanup } from "../../../he-workspace/cleanup";
import { deviceArrived } from "../../../studio/events/hid-connect";
import { createFirmwareValidation } from "../../../studio/modes/firmware-validation";
import { passing, until } from "../../../studio/test/time";
import { wireFirmware } from "../../../studio/wiring/firmware";
import { openProfilesDesk } from "../../profiles/test/profiles-desk";
import { createFirmwareController } from "..";
import type { FirmwareParts } from "../context";

export const OV75 = "VE75VIRADU";
export const ALUMINIUM = "DT61USQMHMHEARGB";
export const PLASTIC = "DT61USQMHMHEPLRGB";
/**
 * Older than the 3.22.13 that the tests expect to be offered for OV75.
 */
export const OLD = "3.21.08";

/**
 * Opens the page with firmware updates, and images for the simulated keyboards. For page tests with a replaced clock.
 */
export async function openFirmwareDesk({ images = true } = {}) {
  localStorage.clear();
  await forgetSession();
  // An unknown file, or any file with `images` off, gives a 404 and not a rejected request, so the
  // page sees a missing image and not a broken connection.
  const download = async (file: string) =>
    (images && (await answerFirmware(file))) || new Response("", { status: 404 });
  const shipped = images ? await (await download("./firmware/images.json")).json() : {};
  vi.spyOn(globalThis, "fetch").mockImplementation((file) => download(String(file)));
  const desk = await openProfilesDesk((studio) => ({
    cleanup: createCleanup(studio),
    firmware: createFirmwareController(wireFirmware(studio, shipped)),
    modes: createFirmwareValidation(studio),
  }));
  const { bench, dom, state, page } = desk;
  const firmware = page.firmware as unknown as FirmwareParts;
  state.auth.localProfilesReady = true;
  // Hands newly plugged devices to the page, which lets an interrupted update go on after a replug
  // without a click.
  navigator.hid.addEventListener("connect", ({ device }) => void deviceArrived(desk, device));

  return {
    ...desk,
    firmware,
    phase: () => state.firmwareUpdate.phase,
    stage: () => state.firmwareUpdate.session?.stage,
    logged: (message: string) => state.log.find((entry) => entry.message === message)?.detail ?? "",
    /** Plugs a keyboard in and connects it from its card, as the user does. */
    async connect(modelKey = OV75, options: PlugOptions = {}): Promise<DeviceHandle> {
      const keyboard = await passing(bench.plug(modelKey, options));
      bench.choose(modelKey);
      // The model key names the model. Without it, the name reported by the firmware decides.
      expect(await passing(page.connection.connectDevice(false, null, modelKey))).toBe(true);
      return keyboard;
    },
    /** Presses the dialog's main button. */
    async press(): Promise<void> {
      // A click on a disabled button is silently ignored, so an early press would be lost.
      await until(() => !dom.firmwareUpdatePrimaryButton.disabled);
      dom.firmwareUpdatePrimaryButton.click();
    },
  };
}

export const memoryOf = (keyboard: DeviceHandle) => keyboard.memory() as Memory;

/** Deletes the saved session. The browser's database keeps it between tests. */
function forgetSession(): Promise<void> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open("ov-he-firmware-update", 1);
    // Runs if the database doesn't exist yet. Without the store, opening the transaction below
    // would throw.
    opening.onupgradeneeded = () => void opening.result.createObjectStore("sessions", { keyPath: "id" });
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => {
      const database = opening.result;
      const change = database.transaction("sessions", "readwrite");
      change.objectStore("sessions").clear();
      // Waits for the whole transaction, not just the clear request, so the deletion is committed
      // before the page opens.
      change.oncomplete = () => {
        database.close();
        resolve();
      };
    };
  });
}
