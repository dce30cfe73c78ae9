/*
 * Assembles the headset's controller from its features. Every factory gets the same context, and
 * with it the shared `state`, the HID session and `parts`, through which the features call one
 * another. `parts` is still empty while the factories run; it is filled when all have returned,
 * and then `start` is called. The frozen result adds values for inspection and the profile driver.
 */
import type { HeadsetController } from "../../core/controllers";
import { copyOfEntry } from "../../devices/headset/report-log";
import { OvCordaHidSession } from "../../devices/headset/session";
import { createHeadsetChanges } from "./changes";
import { createConnection } from "./connection";
import type { HeadsetContext, HeadsetParts, HeadsetWiring } from "./context";
import { createDriverInstall } from "./driver-install";
import { createHeadsetEqualizer } from "./equalizer";
import { createFinishMenu } from "./finishes";
import { createControlGuide } from "./guide";
import { createMicrophoneMeter } from "./microphone-meter";
import { createHeadsetModelView } from "./model-view";
import { createCurrentProfile, createProfileDriver } from "./profile-driver";
import { createSections } from "./sections";
import { createHeadsetState } from "./state";
import { createFeatures } from "./surround-and-noise";
import { createTestTones } from "./tones";
import { createWindowsAudio } from "./windows-audio";

/** Creates the controller for the headset: its dongle, and its sound on this computer. */
export function createOvCordaController(page: HeadsetWiring): HeadsetController {
  const state = createHeadsetState();
  // Features must look up `parts.something` at the time of the call. Taking a method out of it
  // during creation would give undefined.
  const parts = {} as HeadsetParts;
  const context: HeadsetContext = {
    ...page,
    state,
    session: new OvCordaHidSession(),
    desktop: window.ovDesktop ?? {},
    parts,
  };
  // Fills the existing object instead of replacing it, because the context already refers to it.
  // If two features return the same name, the later one wins.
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
  parts.start();
  return Object.freeze({
    ...parts,
    ...forInspection(context),
    // It loads after the controller was created.
    get viewer() {
      // A getter replaces the method of the same name from `parts`, so each read gives the current
      // viewer, or null before it has loaded.
      return parts.viewer();
    },
    skin: () => state.skin,
    profileDriver: createProfileDriver(context),
  } satisfies HeadsetController);
}

/** Puts the controller on the console of a local test page. */
function forInspection({ state, session }: HeadsetContext) {
  return {
    session,
    descriptor: () => session.descriptor(),
    reports: () => session.reports.map(copyOfEntry),
    guide: () => state.guide,
    section: () => state.section,
    view: () => state.view,
  };
}
