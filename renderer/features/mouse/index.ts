/*
 * Assembles the mouse controller from its parts. All parts get the same context with the page's
 * wiring, the state, the current device and a `parts` object through which they call each other.
 * That object is empty until every create function has returned, so those functions may keep a
 * reference to it but must not call another part while they run. `start` therefore comes after it
 * is filled.
 */
import type { MouseController } from "../../core/controllers";
import { createActionEditor } from "./buttons/action-editor";
import { createButtonAssignments } from "./buttons/assignments";
import { createMacroRecorder } from "./buttons/recorder";
import { createButtonSummary } from "./buttons/summary";
import { createMouseConnection, firstDevice } from "./connection";
import type { MouseContext, MouseParts, MouseWiring } from "./context";
import { createDpiStages } from "./dpi";
import { createLightingPreview } from "./lighting-preview";
import { createModelView } from "./model-view";
import { createControlPopover } from "./popover";
import { createProfileDriver, withOwnDpiStage } from "./profile-driver";
import { createProfileSlot } from "./profile-slot";
import { createMouseControls } from "./screen/controls";
import { createMouseScreen } from "./screen/screen";
import { createSettingsPanels } from "./settings/panels";
import { createMouseState } from "./state";
import { createWriteQueue } from "./write-queue";

/** Creates the controller for mice of all protocols. */
export function createTormakMouseController(page: MouseWiring): MouseController {
  const device = firstDevice(page.ports);
  const state = createMouseState(device.product);
  const parts = {} as MouseParts;
  const context: MouseContext = {
    ...page,
    state,
    // Functions rather than values, so that a part gets the device's product and session of the
    // moment and not those from when it was created.
    product: () => device.product,
    session: () => device.session,
    ready: () => device.session.connected && !state.busy,
    parts,
  };
  // The same object is filled, not replaced, because the context already refers to it. If two
  // parts had a method of the same name, the later one would win.
  Object.assign(parts, {
    ...createMouseConnection(context, device),
    ...createWriteQueue(context),
    ...createProfileSlot(context),
    ...createLightingPreview(context),
    ...createMouseScreen(context),
    ...createMouseControls(context),
    ...createSettingsPanels(context),
    ...createDpiStages(context),
    ...createButtonAssignments(context),
    ...createButtonSummary(context),
    ...createActionEditor(context),
    ...createMacroRecorder(context),
    ...createModelView(context),
    ...createControlPopover(context),
  } satisfies MouseParts);
  parts.start();
  return Object.freeze({
    ...parts,
    skin: () => state.skin,
    openControl: parts.openControlPopover,
    closeControl: parts.closeControlPopover,
    profileDriver: createProfileDriver(context),
    // Where `choseDpiStage` returns false for the profile's id, the data passes through unchanged.
    withOwnDpiStage: ({ id, data }) =>
      parts.choseDpiStage(id) ? withOwnDpiStage(parts.heldSettings(), data) : data,
  } satisfies MouseController);
}
