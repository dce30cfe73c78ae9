/*
 * Assembles one controller out of the methods that many factories return. The factories share a
 * context whose `profiles` member is the controller itself, so a method of one part can call a
 * method of another through it. The controls are bound last, when the controller is complete.
 */
import type { ProfileController } from "../../core/controllers";
import { createAccount } from "./account";
import { createProfileActivation } from "./activation";
import { createCloudSync } from "./cloud";
import type { ProfileContext, ProfileParts } from "./context";
import { bindProfileControls } from "./controls";
import { createProfileDefaults } from "./defaults";
import { createFactoryReset } from "./factory-reset";
import { createProfileFiles } from "./files";
import { createProfileHardware } from "./hardware";
import { createProfileLists } from "./lists";
import { createProfileWork } from "./profile-work";
import { createProfileRecords } from "./records";
import { createProfileSnapshots } from "./snapshot";
import { createProfileStaging } from "./staging";
import { createStorageNotice } from "./storage-notice";
import { createProfileStore } from "./store";
import { createStoreMerge } from "./store-merge";
import { createProfileSwitching } from "./switching";

/** Creates the controller of the profiles, the named settings of each device. */
export function createProfileController(page: Omit<ProfileContext, "profiles">): ProfileController {
  // Empty while the factories below run, because `Object.assign` fills it only after they have all
  // returned. A factory may therefore keep `context`, but must look up methods of other parts when
  // it needs them, not while it is being created.
  const profiles = {} as ProfileParts;
  const context: ProfileContext = { ...page, profiles };
  // Freezes the same object that `context.profiles` refers to, so its methods can't be replaced
  // later.
  const controller = Object.freeze(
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
  bindProfileControls(context);
  return controller;
}
