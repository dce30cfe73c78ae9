import type { Studio } from "../../core/page";
import type { KeyMapUpdate } from "../../core/state/keys";
import { isRecord, member, readStored, writeStored } from "../../core/stored";
import {
  gamepadTargetForMapping,
  type KeyAction,
  sameFirmwareMapping,
} from "../../devices/he-keyboard/controller-modes";
import type { FirmwareMapping, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { belongsToKeyboard, slotContent } from "../advanced/bindings";

const COVERED_ACTIONS_STORAGE_KEY = "ov-he-studio-covered-actions-v1";

/**
 * The macros, combos and advanced keys that a game controller's controls have replaced. Neither the keyboard nor a profile
 * has these actions then. They are kept until the key gets another action, even if the page is closed meanwhile.
 *
 * Keyboards of a model can't be told apart by a number of their own, so a key may have several actions here, from different
 * keyboards. The right one is recognized by its macro or advanced key, which the connected keyboard still stores. This
 * doesn't work for combos, because the keyboard stores nothing else for them.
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

interface Covered {
  readonly action: NonNullable<KeyAction>;
  /** The macro or advanced key behind the action, as text. */
  readonly content: string;
}

/** Content of an action without a macro or advanced key, such as a combo. */
const NO_CONTENT = "null";
/** Number of keyboards whose actions are kept for a key. The latest is last. */
const MOST_KEYBOARDS = 4;

export function createCoveredActions({ state, page }: Studio): CoveredActions {
  const placeOf = (index: number, layer: KeyLayer) => `${layer} ${index}`;

  /** Replaces what is remembered for each of the updates' keys. */
  function change(
    updates: readonly KeyMapUpdate[],
    layer: KeyLayer,
    edit: (known: Covered[], update: KeyMapUpdate) => Covered[],
  ): void {
    const stored = readStored(COVERED_ACTIONS_STORAGE_KEY);
    const former = member(stored, state.layoutName);
    const covered = isRecord(former) ? { ...former } : {};
    for (const update of updates) {
      const place = placeOf(update.index, layer);
      const kept = edit(coveredIn(covered[place]), update);
      if (kept.length > 0) covered[place] = kept.slice(-MOST_KEYBOARDS);
      else delete covered[place];
    }
    if (JSON.stringify(covered) === JSON.stringify(former ?? {})) return;
    writeStored(COVERED_ACTIONS_STORAGE_KEY, {
      ...(isRecord(stored) ? stored : {}),
      [state.layoutName]: covered,
    });
  }

  const contentOf = (action: KeyAction) => JSON.stringify(slotContent(state, action ?? {}) ?? null);
  /** Returns true if the action may be from the connected keyboard. */
  const isOwn = ({ action, content }: Covered) => contentOf(action) === content;

  return {
    coverActions(held, updates, layer) {
      const covering = updates.filter(
        ({ index, mapping }) => gamepadTargetForMapping(mapping) && !gamepadTargetForMapping(held.get(index)),
      );
      change(covering, layer, (known, { index }) => {
        const action = held.get(index);
        const others = known.filter((each) => !isOwn(each));
        return action && belongsToKeyboard(action)
          ? [...others, { action, content: contentOf(action) }]
          : others;
      });
    },

    uncoverActions(updates, layer) {
      const uncovering = updates.filter(({ mapping }) => !gamepadTargetForMapping(mapping));
      // If a key has just got its macro back, that stays, because another keyboard may have the same one.
      const isBack = ({ action, content }: Covered, mapping: KeyAction) =>
        content !== NO_CONTENT && sameFirmwareMapping(action, mapping);
      change(uncovering, layer, (known, { mapping }) =>
        known.filter((each) => !isOwn(each) || isBack(each, mapping)),
      );
    },

    coveredAction(index, layer) {
      const stored = readStored(COVERED_ACTIONS_STORAGE_KEY);
      const known = coveredIn(member(stored, state.layoutName, placeOf(index, layer)));
      const { groups } = page.readIn.readSettings();
      const isRead = groups.has("macros") && groups.has("advancedKeys");
      const covered = known.findLast(isOwn) ?? (isRead ? null : known.at(-1));
      return (covered?.action as KeyMapUpdate["mapping"] | undefined) ?? null;
    },
  };
}

/** Returns the actions stored for a key. Earlier versions stored only one, without a list. */
function coveredIn(stored: unknown): Covered[] {
  return [stored]
    .flat()
    .filter((each): each is Covered => isRecord(each) && belongsToKeyboard(each.action as KeyAction));
}
