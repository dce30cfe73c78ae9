import type { StudioDom } from "../../studio/core/dom";
import type { PageFunctions } from "../../studio/core/page";
import type { StudioState } from "../../studio/core/state";
import type { errorMessage, escapeHtml, setText } from "../../studio/core/texts";
import type {
  HeSettings,
  PROFILE_CONSTANTS,
  PROFILE_STATE_KEYS,
  ProfileModelPorts,
} from "../../studio/wiring/profiles";
import type { downloadBlob } from "../../ui/download-blob";
import type { Account } from "./account";
import type { ProfileActivation } from "./activation";
import type { CloudSync } from "./cloud";
import type { ProfileDefaults } from "./defaults";
import type { FactoryReset } from "./factory-reset";
import type { ProfileFiles } from "./files";
import type { ProfileHardware } from "./hardware";
import type { ProfileLists } from "./lists";
import type { ProfileWork } from "./profile-work";
import type { ProfileRecords } from "./records";
import type { ProfileSnapshots } from "./snapshot";
import type { ProfileStaging } from "./staging";
import type { StorageNotice } from "./storage-notice";
import type { ProfileStore } from "./store";
import type { StoreMerge } from "./store-merge";
import type { ProfileSwitching } from "./switching";

/** What profiles are given of the page. */
export interface ProfileContext {
  readonly state: Pick<StudioState, (typeof PROFILE_STATE_KEYS)[number]>;
  readonly dom: StudioDom;
  readonly page: PageFunctions;
  readonly constants: typeof PROFILE_CONSTANTS;
  /** Whose profiles are in use. */
  readonly model: ProfileModelPorts;
  readonly he: HeSettings;
  readonly texts: {
    readonly errorMessage: typeof errorMessage;
    readonly escapeHtml: typeof escapeHtml;
    readonly setText: typeof setText;
  };
  readonly downloadBlob: typeof downloadBlob;
  /** The operations of all parts of the controller: they meet here, at call time. */
  readonly profiles: ProfileParts;
}

export interface ProfileParts
  extends ProfileRecords,
    ProfileDefaults,
    ProfileStore,
    StoreMerge,
    StorageNotice,
    ProfileSnapshots,
    ProfileStaging,
    ProfileActivation,
    ProfileWork,
    ProfileSwitching,
    ProfileFiles,
    ProfileHardware,
    FactoryReset,
    ProfileLists,
    CloudSync,
    Account {}
