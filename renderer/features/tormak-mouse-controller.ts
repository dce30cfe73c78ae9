/*
 * Assembles the controller for a mouse from separately created parts. The factories share one
 * context, through which they reach the page, the mouse state and, once all are merged, each
 * other's functions. After the merge the parts are started, and a frozen object with the parts and
 * a few additions is returned.
 */
import type { MouseController } from "../studio/core/controllers";
import { createActionEditor } from "./mouse/buttons/action-editor";
import { createButtonAssignments } from "./mouse/buttons/assignments";
import { createMacroRecorder } from "./mouse/buttons/recorder";
import { createButtonSummary } from "./mouse/buttons/summary";
import { createMouseConnection, firstDevice } from "./mouse/connection";
import type { MouseContext, MouseParts, MouseWiring } from "./mouse/context";
import { createDpiStages } from "./mouse/dpi";
import { createLightingPreview } from "./mouse/lighting-preview";
import { createModelView } from "./mouse/model-view";
import { createControlPopover } from "./mouse/popover";
import { createProfileDriver, withOwnDpiStage } from "./mouse/profile-driver";
import { createProfileSlot } from "./mouse/profile-slot";
import { createMouseControls } from "./mouse/screen/controls";
import { createMouseScreen } from "./mouse/screen/screen";
import { createSettingsPanels } from "./mouse/settings/panels";
import { createMouseState } from "./mouse/state";
import { createWriteQueue } from "./mouse/write-queue";

/** Everything that is done with a mouse, whatever its protocol. */
export function createTormakMouseController(page: MouseWiring): MouseController {
  const device = firstDevice(page.ports);
  const state = createMouseState(device.product);
  const parts = {} as MouseParts;
  // While the factories below run, `parts` is still empty. A factory may keep the context, but can
  // use another part only in functions that are called later.
  const context: MouseContext = {
    ...page,
    state,
    // These are functions, so that each call reads the present value from `device` instead of one
    // copied at creation.
    product: () => device.product,
    session: () => device.session,
    ready: () => device.session.connected && !state.busy,
    parts,
  };
  // Fills the object that the context already holds, so it must not be replaced by a new one. If
  // two factories return the same name, the later one wins.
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
  // Has to follow the merge, which supplies `start` itself and the other parts.
  parts.start();
  return Object.freeze({
    ...parts,
    skin: () => state.skin,
    openControl: parts.openControlPopover,
    closeControl: parts.closeControlPopover,
    profileDriver: createProfileDriver(context),
    // Calls the imported function of the same name, with the settings held at the time of the
    // call.
    withOwnDpiStage: (data) => withOwnDpiStage(parts.heldSettings(), data),
  } satisfies MouseController);
}
