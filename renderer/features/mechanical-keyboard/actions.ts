import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import { OV75_PRO_V2_LAYOUT } from "../../registry";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalController } from "../../studio/core/controllers";
import {
  ACTION_GROUPS,
  type KeyAction,
  type KeyActionGroup,
  OV75_PRO_V2_ACTION_GROUPS,
  PRO_ACTION_GROUPS,
  rProActionGroups,
  VO61_VIA_ACTION_GROUPS,
} from "./action-tables";
import type { MechanicalContext } from "./context";
import { factoryMappingForKey } from "./factory-mapping";
import { mechanicalKeyLegend } from "./key-legends";

export interface KeyActions extends Pick<MechanicalController, "keyLegends"> {
  /** What keys of the keyboard on screen can do. */
  actionGroups(): readonly KeyActionGroup[];
  actions(): readonly KeyAction[];
  /** What the key does on the base layer when the board leaves the factory. */
  factoryEntry(key: LayoutKey): MechanicalKeyEntry;
}

export function createKeyActions({ state, model, runtime }: MechanicalContext): KeyActions {
  function actionGroups(): readonly KeyActionGroup[] {
    if (model.isRPro()) {
      return rProActionGroups({
        hasLogoLight: model.hasAccentLight(),
        isWireless: model.isWireless(),
        macroSlots: runtime.macros.length,
      });
    }
    if (model.isVia()) return VO61_VIA_ACTION_GROUPS;
    if (model.key() === OV75_PRO_V2_LAYOUT) return OV75_PRO_V2_ACTION_GROUPS;
    return model.isPro() ? PRO_ACTION_GROUPS : ACTION_GROUPS;
  }

  const actions = () => actionGroups().flatMap((group) => group.actions);
  const factoryEntry = (key: LayoutKey) => ({
    index: key.index,
    ...factoryMappingForKey(key, model.isPro()),
  });

  return {
    actionGroups,
    actions,
    factoryEntry,

    keyLegends() {
      const offered = actions();
      const keyMap = runtime.keyMaps[runtime.layer];
      const board = { pro: model.isPro(), via: model.isVia() };
      return new Map(
        (state.layout?.keys ?? []).map((key) => {
          const mapping = keyMap?.get(key.index);
          const legend = mechanicalKeyLegend(key, mapping, {
            ...board,
            factory: factoryEntry(key),
            action: actionForTuple(mapping, offered),
          });
          return [key.index, { ...legend, title: `${key.name} → ${legend.action}` }];
        }),
      );
    },
  };
}

/** The first action with these codes. */
export function actionForTuple(
  mapping: Partial<MechanicalKeyEntry> | null | undefined,
  actions: readonly KeyAction[],
): KeyAction | null {
  if (!mapping) return null;
  const { type, code1, code2, code3 } = mapping;
  const id = [type, code1, code2, code3].map(Number).join(":");
  return actions.find((action) => action.id === id) ?? null;
}
