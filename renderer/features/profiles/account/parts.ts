/*
 * Joins the functions of the account and of the sign-in in one object and then binds the controls
 * to it. The creators that need functions from other files get this object while it is still
 * empty, so those files can call each other without importing each other. A creator may therefore
 * keep `parts`, but must not read a function from it until it is called later.
 */
import type { ProfileContext } from "../context";
import { createSignInActions, type SignInActions } from "../sign-in/actions";
import { type AuthClient, createAuthClient } from "../sign-in/client";
import { createDefaultEdits, type DefaultEdits } from "../sign-in/default-edits";
import { createSignInDialog, type SignInDialog } from "../sign-in/dialog";
import { createPendingAction, type PendingAction } from "../sign-in/pending";
import { type AccountSession, createAccountSession } from "../sign-in/session";
import { createSignedOutNotice, type SignedOutNotice } from "../sign-in/signed-out-notice";
import { bindAccountControls } from "./controls";
import { type AccountDeletion, createAccountDeletion } from "./deletion";
import { type AccountManager, createAccountManager } from "./manager";
import { type AccountSettingsSync, createAccountSettingsSync } from "./settings";
import { createUsedDevices, type UsedDevices } from "./used-devices";

/** Functions that load when accounts are available or the user needs one. */
export interface AccountParts
  extends AccountManager,
    AccountDeletion,
    UsedDevices,
    AccountSettingsSync,
    AccountSession,
    AuthClient,
    SignInActions,
    SignInDialog,
    SignedOutNotice,
    PendingAction,
    DefaultEdits {}

export function createAccountParts(context: ProfileContext): AccountParts {
  // The creators keep this very object, so it must be filled and not replaced. If two of them
  // return a function with the same name, the later one wins without an error.
  const parts = {} as AccountParts;
  Object.assign(parts, {
    ...createAccountManager(context, parts),
    ...createAccountDeletion(context, parts),
    ...createUsedDevices(context),
    ...createAccountSettingsSync(context),
    ...createAccountSession(context, parts),
    ...createAuthClient(context, parts),
    ...createSignInActions(context, parts),
    ...createSignInDialog(context, parts),
    ...createSignedOutNotice(context),
    ...createPendingAction(context),
    ...createDefaultEdits(context),
  });
  // Runs once the object is filled. Another call of `createAccountParts` would make a second set
  // of handlers for the same elements.
  bindAccountControls(context, parts);
  return parts;
}
