import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import type { FirmwareSession } from "../../studio/core/state/firmware";
import type { FirmwareContext } from "./context";

/** Finds the keyboard of an update among all that are plugged in: as its bootloader, or as itself. */
export interface FirmwareKeyboards {
  /** Those that the page may use and that are plugged in, without the refused ones. */
  approvedFirmwareBootloaders(): Promise<HIDDevice[]>;
  approvedFirmwareApps(): Promise<HIDDevice[]>;
  /** This bootloader belongs to another keyboard. The user may still choose it. */
  refuseFirmwareBootloader(device: HIDDevice): void;
  /**
   * All keyboards that run now, except `own`, are others. For moments when that is certain: the keyboard of the update
   * is connected, or is known to be away or in its bootloader.
   */
  ignoreRunningKeyboards(own?: HIDDevice): Promise<void>;
  /** Those that may be the keyboard of the update: as it was before, or with its new firmware. */
  returnedFirmwareApps(session: FirmwareSession): Promise<HIDDevice[]>;
  /**
   * Looks from time to time, for a while, in place of any other search. `look` gives true when there is nothing more to
   * look for; `whenOver` is called when it never did.
   */
  searchFirmwareKeyboard(look: () => Promise<boolean>, whenOver: () => void): void;
  /** Ends the search. */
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
      // One of another model is connected all the same, and the user reads that it is the wrong one.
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
          // Whatever goes wrong, the dialog's buttons stay.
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
