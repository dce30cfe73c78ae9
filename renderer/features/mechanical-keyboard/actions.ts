/*
 * Works out which actions a key can get on the layer on screen and what the keycaps read there.
 * The list of actions is built anew from the firmware's tables at each call, so it follows the
 * current model and number of macros. A key's stored codes are then looked up in that list by an
 * id made of four numbers. Layers other than Base get one more action, which makes a keycap take
 * its text from Base.
 */
import type { MechanicalController } from "../../core/controllers";
import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import type { LayoutKey } from "../../registry/key-records";
import type { KeyAction, KeyActionGroup, KeyCodes } from "./action-tables";
import type { MechanicalContext } from "./context";
import { factoryMappingForKey } from "./factory-mapping";
import { type MechanicalKeyLegend, mechanicalKeyLegend } from "./key-legends";

const BASE = 0;
const SAME_AS_BASE = "Same as Base";

export interface KeyActions extends Pick<MechanicalController, "keyLegends"> {
  /** Returns the layer whose keys are on screen. That is always Base, except in the key map section. */
  shownLayer(): number;
  /** Returns the actions that the current layer's keys can have. */
  actionGroups(): readonly KeyActionGroup[];
  actions(): readonly KeyAction[];
  /** Returns the key's factory action on the base layer. */
  factoryEntry(key: LayoutKey): MechanicalKeyEntry;
}

export function createKeyActions({ state, model, runtime }: MechanicalContext): KeyActions {
  const shownLayer = () => (state.activeTab === "keymap" ? runtime.layer : BASE);

  function actionGroups(layer = shownLayer()): readonly KeyActionGroup[] {
    const { keys } = model.firmware();
    const groups = keys.actionGroups({
      modelKey: model.key(),
      hasLogoLight: model.hasAccentLight(),
      isWireless: model.isWireless(),
      macroSlots: runtime.macros.length,
    });
    return layer === BASE ? groups : withSameAsBase(groups, keys.sameAsBase);
  }

  const actionsOn = (layer: number) => actionGroups(layer).flatMap((group) => group.actions);
  const factoryEntry = (key: LayoutKey) => ({
    index: key.index,
    ...factoryMappingForKey(key, model.firmware().keys.pro),
  });

  // Builds the list of actions once for the layer. The returned function then runs per key and
  // only searches that list.
  function legendsOn(layer: number): (key: LayoutKey) => MechanicalKeyLegend {
    const { pro, via } = model.firmware().keys;
    const offered = actionsOn(layer);
    return (key) => {
      const mapping = runtime.keyMaps[layer]?.get(key.index);
      const action = actionForTuple(mapping, offered);
      return mechanicalKeyLegend(key, mapping, { ...{ pro, via }, factory: factoryEntry(key), action });
    };
  }

  return {
    shownLayer,
    actionGroups: () => actionGroups(),
    actions: () => actionsOn(shownLayer()),
    factoryEntry,

    keyLegends() {
      const legendOn = legendsOn(shownLayer());
      const baseLegendOn = legendsOn(BASE);
      return new Map(
        (state.layout?.keys ?? []).map((key) => {
          const { text, action } = legendOn(key);
          // Compares names, so the action added by `withSameAsBase` and this check must use the
          // same constant. The cap then shows Base's text, while its title still says "Same as
          // Base".
          const isInherited = action === SAME_AS_BASE;
          const legend = { text: isInherited ? baseLegendOn(key).text : text, action, isInherited };
          return [key.index, { ...legend, title: `${key.name} → ${action}` }];
        }),
      );
    },
  };
}

/** Adds "Same as Base" as the first action, because most keys of such a layer have it. */
function withSameAsBase(
  [first, ...others]: readonly KeyActionGroup[],
  codes: KeyCodes,
): readonly KeyActionGroup[] {
  // Without a group there is nowhere to put the action, and `others` is empty too.
  if (!first) return others;
  const { type, code1, code2, code3 } = codes;
  // Must have the same form as the id in `actionForTuple`: codes 32, 0, 43, 0 give "32:0:43:0".
  const id = [type, code1, code2, code3].join(":");
  const action = { ...codes, id, group: first.name, name: SAME_AS_BASE };
  return [{ ...first, actions: [action, ...first.actions] }, ...others];
}

/** Returns the first action with these codes. */
export function actionForTuple(
  mapping: Partial<MechanicalKeyEntry> | null | undefined,
  actions: readonly KeyAction[],
): KeyAction | null {
  if (!mapping) return null;
  const { type, code1, code2, code3 } = mapping;
  // A field that is absent becomes NaN, so an incomplete mapping doesn't match an id made of
  // numbers.
  const id = [type, code1, code2, code3].map(Number).join(":");
  // If two actions share their codes, the earlier one wins. "Same as Base" therefore has to stay
  // first.
  return actions.find((action) => action.id === id) ?? null;
}
