/*
 * Builds the firmware controller by merging the manifest, a few device checks and the result of
 * each part's factory into one object. The factories get the same context, and its `parts` is the
 * very object that is being filled, so one part can call another without importing it. That works
 * only after the merge, when the methods exist.
 */
import {
  firmwareLocalValidationIsActionable,
  verifyFirmwareImage,
} from "../devices/he-keyboard/firmware-manifest";
import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../devices/he-keyboard/firmware-updater";
import type { FirmwareController } from "../studio/core/controllers";
import { createFirmwareAppReturn } from "./firmware/app-return";
import { createFirmwareBoard } from "./firmware/board";
import { createFirmwareBootloader } from "./firmware/bootloader";
import { createFirmwareCompletion } from "./firmware/completion";
import type { FirmwareContext, FirmwareParts } from "./firmware/context";
import { createFirmwareDialogs } from "./firmware/dialogs";
import { createFirmwareIdentities } from "./firmware/identity";
import { createFirmwareOnBoardRestore } from "./firmware/on-board-restore";
import { createFirmwareOverlay } from "./firmware/overlay";
import { createFirmwarePanel } from "./firmware/panel";
import { createFirmwarePreparation } from "./firmware/preparation";
import { createFirmwareProfileRestore } from "./firmware/profile-restore";
import { createFirmwareRestart } from "./firmware/restart";
import { createFirmwareResume } from "./firmware/resume";
import { createFirmwareRuntime } from "./firmware/runtime";

/** Updates and recovery of a Hall-effect keyboard's own program. */
export function createFirmwareController(page: Omit<FirmwareContext, "parts">): FirmwareController {
  // Still empty while the factories run, because the arguments of `Object.assign` are evaluated
  // before it copies anything. A factory may keep a reference to `parts`, but must look up its
  // methods later, when they are called.
  const parts = {} as FirmwareParts;
  const context: FirmwareContext = { ...page, parts };
  // `Object.assign` returns `parts` itself, so this freezes the object that the context holds, and
  // no part can replace a method afterwards. If two sources share a name, the later one wins.
  return Object.freeze(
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
      ...createFirmwareBootloader(context),
      ...createFirmwareOverlay(context),
      ...createFirmwareAppReturn(context),
      ...createFirmwareCompletion(context),
      ...createFirmwareProfileRestore(context),
      ...createFirmwareOnBoardRestore(context),
      ...createFirmwareResume(context),
    }),
  );
}
