import type { FirmwareManifest } from "../../devices/he-keyboard/firmware-manifest";
import type { StudioDom } from "../../studio/core/dom";
import type { PageFunctions } from "../../studio/core/page";
import type { StudioState } from "../../studio/core/state";
import type { errorMessage, setText } from "../../studio/core/texts";
import type { FIRMWARE_STATE_KEYS } from "../../studio/wiring/state-keys";
import type { downloadBlob } from "../../ui/download-blob";
import type { FirmwareAppReturn } from "./app-return";
import type { FirmwareBoard } from "./board";
import type { FirmwareBootloader } from "./bootloader";
import type { FirmwareCompletion } from "./completion";
import type { FirmwareDialogs } from "./dialogs";
import type { FirmwareIdentities } from "./identity";
import type { FirmwareOnBoardRestore } from "./on-board-restore";
import type { FirmwareOverlay } from "./overlay";
import type { FirmwarePanel } from "./panel";
import type { FirmwarePreparation } from "./preparation";
import type { FirmwareProfileRestore } from "./profile-restore";
import type { FirmwareRestart } from "./restart";
import type { FirmwareResume } from "./resume";
import type { FirmwareRuntime } from "./runtime";

/** What firmware updates are given of the page. */
export interface FirmwareContext {
  readonly state: Pick<StudioState, (typeof FIRMWARE_STATE_KEYS)[number]>;
  readonly dom: StudioDom;
  readonly page: PageFunctions;
  readonly manifest: FirmwareManifest;
  readonly texts: { readonly errorMessage: typeof errorMessage; readonly setText: typeof setText };
  readonly downloadBlob: typeof downloadBlob;
  /** The operations of all parts of the controller: they meet here, at call time. */
  readonly parts: FirmwareParts;
}

export interface FirmwareParts
  extends FirmwareRuntime,
    FirmwareIdentities,
    FirmwarePanel,
    FirmwareBoard,
    FirmwareDialogs,
    FirmwarePreparation,
    FirmwareRestart,
    FirmwareBootloader,
    FirmwareOverlay,
    FirmwareAppReturn,
    FirmwareCompletion,
    FirmwareProfileRestore,
    FirmwareOnBoardRestore,
    FirmwareResume {}
