import type { Studio } from "../../core/page";
import type { KeyMapUpdate } from "../../core/state/keys";
import { isRecord, member, readStored, writeStored } from "../../core/stored";
import { gamepadTargetForMapping, type KeyAction } from "../../devices/he-keyboard/controller-modes";
import type { FirmwareMapping, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { belongsToKeyboard, slotContent } from "../advanced/bindings";

const COVERED_ACTIONS_STORAGE_KEY = "ov-he-studio-covered-actions-v1";

/**
 * The macros, combos and advanced keys that a game controller's controls have replaced. Neither the keyboard nor a profile
 * has these actions then. They are kept until the keyboard is a keyboard again, even if the page is closed meanwhile.
 */
export interface CoveredActions {
  /** Remembers what keys do, before they get controls. `held` is the layer as just read from the keyboard. */
  coverActions(
    held: ReadonlyMap<number, FirmwareMapping>,
    updates: readonly KeyMapUpdate[],
    layer: KeyLayer,
  ): void;
  /** Forgets what keys did before, once they have an action that isn't a control. */
  uncoverActions(updates: readonly KeyMapUpdate[], layer: KeyLayer): void;
  /**
   * Returns the action that a key had before its control. Returns null if the key has none, or if its macro or advanced
   * key isn't on the connected keyboard: another one of the model doesn't get it.
   */
  coveredAction(index: number, layer: KeyLayer): KeyMapUpdate["mapping"] | null;
}

export function createCoveredActions({ state, page }: Studio): CoveredActions {
  const placeOf = (index: number, layer: KeyLayer) => `${layer} ${index}`;

  function change(edit: (covered: Record<string, unknown>) => void): void {
    const stored = readStored(COVERED_ACTIONS_STORAGE_KEY);
    const former = member(stored, state.layoutName);
    const covered = isRecord(former) ? { ...former } : {};
    edit(covered);
    if (JSON.stringify(covered) === JSON.stringify(former ?? {})) return;
    writeStored(COVERED_ACTIONS_STORAGE_KEY, {
      ...(isRecord(stored) ? stored : {}),
      [state.layoutName]: covered,
    });
  }

  /** Returns what the keyboard stores for an action, as text. */
  const contentOf = (action: KeyAction) => JSON.stringify(slotContent(state, action ?? {}) ?? null);

  return {
    coverActions(held, updates, layer) {
      change((covered) => {
        for (const { index, mapping } of updates) {
          const action = held.get(index);
          if (!gamepadTargetForMapping(mapping) || gamepadTargetForMapping(action)) continue;
          if (belongsToKeyboard(action))
            covered[placeOf(index, layer)] = { action, content: contentOf(action) };
          else delete covered[placeOf(index, layer)];
        }
      });
    },

    uncoverActions(updates, layer) {
      change((covered) => {
        for (const { index, mapping } of updates)
          if (!gamepadTargetForMapping(mapping)) delete covered[placeOf(index, layer)];
      });
    },

    coveredAction(index, layer) {
      const stored = readStored(COVERED_ACTIONS_STORAGE_KEY);
      const { action, content } = Object(member(stored, state.layoutName, placeOf(index, layer)));
      if (!isRecord(action) || !belongsToKeyboard(action)) return null;
      const { groups } = page.readIn.readSettings();
      const isKnown = groups.has("macros") && groups.has("advancedKeys");
      return isKnown && contentOf(action) !== content ? null : (action as KeyMapUpdate["mapping"]);
    },
  };
}
