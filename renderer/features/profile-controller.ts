/*
 * Builds the profile controller by merging the functions of many factories into a single object.
 * That object is also `context.profiles`, so the groups call each other through it, and the page
 * uses the very same one. It is empty until all factories have returned, so none of them may use a
 * member of it while it is being created.
 */
import type { ProfileController } from "../studio/core/controllers";
import { createAccount } from "./profiles/account";
import { createProfileActivation } from "./profiles/activation";
import { createProfileWork } from "./profiles/busy";
import { createCloudSync } from "./profiles/cloud";
import type { ProfileContext, ProfileParts } from "./profiles/context";
import { createProfileDefaults } from "./profiles/defaults";
import { createFactoryReset } from "./profiles/factory-reset";
import { createProfileFiles } from "./profiles/files";
import { createProfileHardware } from "./profiles/hardware";
import { createProfileLists } from "./profiles/lists";
import { createProfileRecords } from "./profiles/records";
import { createProfileSnapshots } from "./profiles/snapshot";
import { createProfileStaging } from "./profiles/staging";
import { createStorageNotice } from "./profiles/storage-notice";
import { createProfileStore } from "./profiles/store";
import { createStoreMerge } from "./profiles/store-merge";
import { createProfileSwitching } from "./profiles/switching";

/** The named settings of every device: kept here and in the account, and brought onto the device. */
export function createProfileController(page: Omit<ProfileContext, "profiles">): ProfileController {
  // The cast hides that nothing is in it yet. A factory that destructures `profiles` right away
  // would get undefined.
  const profiles = {} as ProfileParts;
  const context: ProfileContext = { ...page, profiles };
  // `Object.assign` returns its target, so this freezes `profiles` itself. From here on, no group
  // can replace or add a member, and changing values need a place elsewhere in the context.
  return Object.freeze(
    Object.assign(profiles, {
      ...createProfileRecords(context),
      ...createProfileDefaults(context),
      ...createProfileStore(context),
      ...createStoreMerge(context),
      ...createStorageNotice(context),
      ...createProfileSnapshots(context),
      ...createProfileStaging(context),
      ...createProfileActivation(context),
      ...createProfileWork(context),
      ...createProfileSwitching(context),
      ...createProfileFiles(context),
      ...createProfileHardware(context),
      ...createFactoryReset(context),
      ...createProfileLists(context),
      ...createCloudSync(context),
      ...createAccount(context),
    } satisfies ProfileParts),
  );
}
