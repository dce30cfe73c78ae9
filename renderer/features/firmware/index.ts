/*
 * Assembles the firmware controller from separate parts that call each other through one shared
 * object. Each create function receives the same context and returns its methods, which are all
 * merged into that object. The controls are bound last, when every method is in place.
 */
import type { FirmwareController } from "../../core/controllers";
import {
  firmwareLocalValidationIsActionable,
  verifyFirmwareImage,
} from "../../devices/he-keyboard/firmware-manifest";
import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import { createFirmwareAppReturn } from "./app-return";
import { createFirmwareBoard } from "./board";
import { createFirmwareBootloader } from "./bootloader";
import { createFirmwareCompletion } from "./completion";
import type { FirmwareContext, FirmwareParts } from "./context";
import { bindFirmware } from "./controls";
import { createFirmwareDialogs } from "./dialogs";
import { createFirmwareIdentities } from "./identity";
import { createFirmwareKeyboards } from "./keyboards";
import { createFirmwareOnBoardRestore } from "./on-board-restore";
import { createFirmwareOverlay } from "./overlay";
import { createFirmwarePanel } from "./panel";
import { createFirmwarePreparation } from "./preparation";
import { createFirmwareProfileRestore } from "./profile-restore";
import { createFirmwareRestart } from "./restart";
import { createFirmwareResume } from "./resume";
import { createFirmwareRetries } from "./retries";
import { createFirmwareRuntime } from "./runtime";

/** Creates the controller that updates and recovers the firmware of Hall-effect keyboards. */
export function createFirmwareController(page: Omit<FirmwareContext, "parts">): FirmwareController {
  // Still empty while the create functions run. They may keep a reference to it, but must not call
  // its methods or take them out of it until the controller is complete.
  const parts = {} as FirmwareParts;
  const context: FirmwareContext = { ...page, parts };
  // Object.assign returns its first argument, so the controller and parts are the same object, and
  // the context sees every method. Freezing it afterwards means that no part can be replaced
  // later. If two sources share a name, the later one wins.
  const firmware = Object.freeze(
    Object.assign(parts, page.manifest, {
      firmwareLocalValidationIsActionable,
      isFirmwareAppDevice,
      isFirmwareBootloaderDevice,
      verifyFirmwareImage,

      ...createFirmwareRuntime(context),
      ...createFirmwareIdentities(context),
      ...createFirmwarePanel(context),
      ...createFirmwareBoard(context),
      ...createFirmwareDialogs(context),
      ...createFirmwarePreparation(context),
      ...createFirmwareRestart(context),
      ...createFirmwareKeyboards(context),
      ...createFirmwareBootloader(context),
      ...createFirmwareOverlay(context),
      ...createFirmwareAppReturn(context),
      ...createFirmwareCompletion(context),
      ...createFirmwareProfileRestore(context),
      ...createFirmwareRetries(context),
      ...createFirmwareOnBoardRestore(context),
      ...createFirmwareResume(context),
    }),
  );
  // Must follow the merge, because the controls lead to methods that don't exist before it.
  bindFirmware(context);
  return firmware;
}
