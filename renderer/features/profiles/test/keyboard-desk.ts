import { expect } from "vitest";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import type { ProfileData } from "../../../core/state/profiles";
import { createCleanup } from "../../../he-workspace/cleanup";
import { deviceArrived } from "../../../studio/events/hid-connect";
import { passing, until } from "../../../studio/test/time";
import { openProfilesDesk } from "./profiles-desk";

export const OV75 = "VE75VIRADU";
export const ALUMINIUM = "DT61USQMHMHEARGB";
export const PLASTIC = "DT61USQMHMHEPLRGB";
export const ALUMINIUM_FIRMWARE = "VO61USQMJDLHEARGB";
/** A firmware name that looks like the aluminum board's model key. */
export const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

/** Opens a page with profiles and a connected Hall-effect keyboard, for page tests with a replaced clock. */
export async function openKeyboardDesk(
  modelKey = OV75,
  options: PlugOptions = {},
  /** Changes the keyboard before it is connected. */
  prepare: (keyboard: DeviceHandle) => void = () => {},
) {
  localStorage.clear();
  const desk = await openProfilesDesk((studio) => ({ cleanup: createCleanup(studio) }));
  const { bench, state, page, profiles } = desk;
  state.auth.localProfilesReady = true;
  let keyboard: DeviceHandle;

  keyboard = await passing(bench.plug(modelKey, options));
  prepare(keyboard);
  bench.choose(modelKey);
  expect(await passing(page.connection.connectDevice(false, null, modelKey))).toBe(true);
  await passing(page.live.stopLiveTriggerTest());
  navigator.hid.addEventListener("connect", ({ device }) => void deviceArrived(desk, device));

  return {
    ...desk,
    get keyboard() {
      return keyboard;
    },
    /** Keys are named by their codes. */
    memory: () => keyboard.memory() as Memory,
    logged: (message: string) => state.log.find((entry) => entry.message === message)?.detail ?? "",
    /** Plugs it in again. The page connects it automatically. */
    async plugAgain(firmware = options): Promise<void> {
      keyboard = await passing(bench.plug(modelKey, firmware));
      await until(() => page.readIn.readSettings().complete && !page.readIn.settingsAreMixed());
    },
    /** Applies settings to the page and the keyboard, as every change of the profile does. */
    async bring(data: ProfileData): Promise<boolean> {
      return passing(
        profiles.whileProfileBusy(async () => {
          await profiles.applyProfileSnapshot(data, { silent: true });
          return profiles.syncProfileToHardware({ name: "Test", data });
        }),
      );
    },
  };
}
