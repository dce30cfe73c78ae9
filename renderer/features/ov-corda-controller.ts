/*
 * Builds the headset's controller from groups of functions, each made by its own factory. The
 * factories get one shared context: the page's wiring, the state, a new HID session, the desktop
 * bridge and `parts`, through which the groups reach each other. `parts` is filled after the last
 * factory has returned, then `parts.start()` runs, and the page gets a frozen copy with a few
 * extra readers.
 */
import { OvCordaHidSession } from "../devices/headset/ov-corda-sdk";
import { copyOfEntry } from "../devices/headset/report-log";
import type { HeadsetController } from "../studio/core/controllers";
import { createHeadsetChanges } from "./headset/changes";
import { createConnection } from "./headset/connection";
import type { HeadsetContext, HeadsetParts, HeadsetWiring } from "./headset/context";
import { createDriverInstall } from "./headset/driver-install";
import { createHeadsetEqualizer } from "./headset/equalizer";
import { createFeatures } from "./headset/features";
import { createFinishMenu } from "./headset/finishes";
import { createControlGuide } from "./headset/guide";
import { createMicrophoneMeter } from "./headset/microphone";
import { createHeadsetModelView } from "./headset/model-view";
import { createCurrentProfile, createProfileDriver } from "./headset/profile-driver";
import { createSections } from "./headset/sections";
import { createHeadsetState } from "./headset/state";
import { createTestTones } from "./headset/tones";
import { createWindowsAudio } from "./headset/windows-audio";

/** Everything that is done with the headset: its dongle, and its sound on this computer. */
export function createOvCordaController(page: HeadsetWiring): HeadsetController {
  const state = createHeadsetState();
  // Stays empty while the factories run. They may keep the reference, but must look up a member
  // only when their functions are called.
  const parts = {} as HeadsetParts;
  const context: HeadsetContext = {
    ...page,
    state,
    session: new OvCordaHidSession(),
    desktop: window.ovDesktop ?? {},
    parts,
  };
  Object.assign(parts, {
    ...createConnection(context),
    ...createSections(context),
    ...createFeatures(context),
    ...createHeadsetChanges(context),
    ...createCurrentProfile(context),
    ...createWindowsAudio(context),
    ...createHeadsetEqualizer(context),
    ...createDriverInstall(context),
    ...createTestTones(context),
    ...createMicrophoneMeter(context),
    ...createHeadsetModelView(context),
    ...createFinishMenu(context),
    ...createControlGuide(context),
  } satisfies HeadsetParts);
  // Must come after the assignment above, because `start` is itself one of the parts.
  parts.start();
  // Freezes a new object, not `parts`. On equal names, the later entries here win.
  return Object.freeze({
    ...parts,
    ...forInspection(context),
    // A function, so that callers get the finish of the moment and not the one at creation.
    skin: () => state.skin,
    profileDriver: createProfileDriver(context),
  } satisfies HeadsetController);
}

/** A local test page has the controller on its console. */
function forInspection({ state, session }: HeadsetContext) {
  return {
    session,
    descriptor: () => session.descriptor(),
    // Builds a new array on each call, so changing it leaves the session's own list as it was.
    reports: () => session.reports.map(copyOfEntry),
    guide: () => state.guide,
    section: () => state.section,
    view: () => state.view,
  };
}
