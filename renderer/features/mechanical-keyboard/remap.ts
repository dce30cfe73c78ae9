/*
 * Joins the write, palette and panel parts of remapping into one object and adds two methods for
 * the current selection. One looks up the action that the selected keys share on the shown layer,
 * the other applies a chosen action through the ports' action runner.
 */
import type { KeyAction } from "./action-tables";
import type { MechanicalContext } from "./context";
import { createRemapPalette, type RemapPalette } from "./remap-palette";
import { createRemapPanel, type RemapPanel } from "./remap-panel";
import { commonAction } from "./remap-search";
import { createRemapWrites, type RemapWrites } from "./remap-writes";

export interface Remap extends RemapWrites, RemapPalette, RemapPanel {
  /** Returns the action of the selected keys, or null if they differ or their action has no name. */
  selectedAction(): KeyAction | null;
  chooseRemapAction(action: KeyAction): Promise<boolean>;
}

export function createRemap(context: MechanicalContext): Remap {
  const { ports, runtime, parts } = context;
  return {
    ...createRemapWrites(context),
    ...createRemapPalette(context),
    ...createRemapPanel(context),

    // Looks up the map and the layer at each call, because both fields of the runtime are replaced
    // over time.
    selectedAction: () => commonAction(parts.selectedKeys(), runtime.keyMaps[runtime.layer], parts.actions()),

    chooseRemapAction: (action) => ports.runAction(null, () => parts.applyRemap(action)),
  };
}
