/*
 * Builds the set of controllers behind the Hall-effect keyboards' screens, one for each area such
 * as the canvas, trigger tuning or lighting. The factories get no references to each other; the
 * studio object is what they are all given. Only the view also gets the loader of the 3D module,
 * which is passed on here without being called.
 */
import type { Studio } from "../core/page";
import { type AdvancedRemaps, createAdvancedRemaps } from "./advanced";
import { type Canvas, createCanvas } from "./canvas";
import { createGameLock, type GameLock } from "./game-lock";
import { createHardwareProfile, type HardwareProfile } from "./hardware-profile";
import { type HeldEdits, holdEdits } from "./held-edits";
import { createKeymap, type Keymap } from "./keymap";
import { createLighting, type Lighting } from "./lighting";
import { createLive, type Live } from "./live";
import { createPerformance, type Performance } from "./performance";
import { createRefresh, type Refresh } from "./refresh";
import { createKeySelection, type KeySelection } from "./selection/selection";
import { createSidePanel, type SidePanel } from "./side-panel";
import { createSocd, type Socd } from "./socd";
import { createTriggerTuning, type TriggerTuning } from "./trigger";
import { createView, type View } from "./view";
import type { LoadViewerModule } from "./view/viewer";

/** Page functions of the Hall-effect keyboards' screens. */
export interface HeWorkspace {
  /**
   * Two objects are merged into this one, so their member names must stay distinct: on a clash,
   * the member from holdEdits would replace the other.
   */
  readonly heWorkspace: Refresh & HeldEdits;
  readonly canvas: Canvas;
  readonly selection: KeySelection;
  readonly view: View;
  readonly sidePanel: SidePanel;
  readonly trigger: TriggerTuning;
  readonly live: Live;
  readonly performance: Performance;
  readonly keymap: Keymap;
  readonly lighting: Lighting;
  readonly socd: Socd;
  readonly gameLock: GameLock;
  readonly advanced: AdvancedRemaps;
  readonly hardwareProfile: HardwareProfile;
}

/** Creates these screens. Without a 3D viewer, keyboards are shown in 2D. */
export function createHeWorkspace(studio: Studio, loadViewer: LoadViewerModule | null): HeWorkspace {
  // The factories run in the order written, before the returned object exists. A factory that
  // needs another controller from this object can therefore reach it only later, when its own
  // functions are called.
  return {
    heWorkspace: { ...createRefresh(studio), ...holdEdits(studio) },
    canvas: createCanvas(studio),
    selection: createKeySelection(studio),
    view: createView(studio, loadViewer),
    sidePanel: createSidePanel(studio),
    trigger: createTriggerTuning(studio),
    live: createLive(studio),
    performance: createPerformance(studio),
    keymap: createKeymap(studio),
    lighting: createLighting(studio),
    socd: createSocd(studio),
    gameLock: createGameLock(studio),
    advanced: createAdvancedRemaps(studio),
    hardwareProfile: createHardwareProfile(studio),
  };
}
