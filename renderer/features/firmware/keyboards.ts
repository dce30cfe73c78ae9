import type { FirmwareSession } from "../../core/state/firmware";
import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import type { FirmwareContext } from "./context";

/** Finds the keyboard of an update among all connected ones, in its bootloader or running normally. */
export interface FirmwareKeyboards {
  /** Returns the connected bootloaders that the page may use, except refused ones. */
  approvedFirmwareBootloaders(): Promise<HIDDevice[]>;
  approvedFirmwareApps(): Promise<HIDDevice[]>;
  /** Refuses a bootloader that belongs to another keyboard. The user may still choose it. */
  refuseFirmwareBootloader(device: HIDDevice): void;
  /**
   * Ignores all keyboards that run normally now, except `own`. Call this only when the update's keyboard is certainly
   * not among them: it is connected as `own`, disconnected or in its bootloader.
   */
  ignoreRunningKeyboards(own?: HIDDevice): Promise<void>;
  /** Returns the keyboards that may be the update's: with their old firmware or with the new one. */
  returnedFirmwareApps(session: FirmwareSession): Promise<HIDDevice[]>;
  /**
   * Calls `look` repeatedly for a limited time, until it returns true. If it never does, calls `whenOver`. Replaces any
   * other search.
   */
  searchFirmwareKeyboard(look: () => Promise<boolean>, whenOver: () => void): void;
  /** Stops the search. */
  clearFirmwareReconnectTimer(): void;
}

export const TWO_KEYBOARDS =
  "Two keyboards of this model are plugged in. Unplug the one that isn't being updated.";

const LOOK_EVERY_MS = 1400;
const LOOKS = 12;

export function createFirmwareKeyboards({ state, page, parts }: FirmwareContext): FirmwareKeyboards {
  const update = state.firmwareUpdate;
  const refused = new WeakSet<HIDDevice>();
  let others: readonly HIDDevice[] = [];
  let search = {};

  const approved = async (passes: (device: HIDDevice) => boolean) =>
    ((await navigator.hid?.getDevices()) ?? []).filter(passes);
  const approvedFirmwareApps = () =>
    approved((device) => isFirmwareAppDevice(device) && page.identity.isStudioConfigDevice(device));

  function clearFirmwareReconnectTimer(): void {
    clearTimeout(update.reconnectTimer ?? undefined);
    update.reconnectTimer = null;
    search = {};
  }

  return {
    approvedFirmwareBootloaders: () =>
      approved((device) => isFirmwareBootloaderDevice(device) && !refused.has(device)),
    approvedFirmwareApps,
    refuseFirmwareBootloader: (device) => void refused.add(device),

    async ignoreRunningKeyboards(own) {
      const keyboards = await approvedFirmwareApps().catch(() => []);
      others = keyboards.filter((device) => device !== own);
    },

    async returnedFirmwareApps({ stage, productIdBefore, selectedLayout }) {
      const keyboards = (await approvedFirmwareApps()).filter((device) => !others.includes(device));
      if (parts.firmwareStageNeedsBootloader(stage)) {
        return keyboards.filter(({ productId }) => !productIdBefore || productId === productIdBefore);
      }
      const ofModel = keyboards.filter((device) =>
        page.identity.studioConfigDeviceMatchesModel(device, selectedLayout),
      );
      // A keyboard of another model is connected anyway, so that the user reads that it is the wrong one.
      return ofModel.length > 0 ? ofModel : keyboards;
    },

    searchFirmwareKeyboard(look, whenOver) {
      clearFirmwareReconnectTimer();
      update.reconnectAttempts = 0;
      const thisSearch = search;
      const isEnded = () => search !== thisSearch;
      const next = () => {
        update.reconnectTimer = setTimeout(async () => {
          update.reconnectTimer = null;
          // Whatever goes wrong, the dialog's buttons still work.
          const isDone = await look().catch(() => false);
          if (isDone || isEnded()) return;
          update.reconnectAttempts += 1;
          if (update.reconnectAttempts < LOOKS) next();
          else whenOver();
        }, LOOK_EVERY_MS);
      };
      next();
    },

    clearFirmwareReconnectTimer,
  };
}
