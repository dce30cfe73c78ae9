import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalController } from "../../studio/core/controllers";
import type { KeyAction, KeyActionGroup } from "./action-tables";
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
    return model.firmware().keys.actionGroups({
      modelKey: model.key(),
      hasLogoLight: model.hasAccentLight(),
      isWireless: model.isWireless(),
      macroSlots: runtime.macros.length,
    });
  }

  const actions = () => actionGroups().flatMap((group) => group.actions);
  const factoryEntry = (key: LayoutKey) => ({
    index: key.index,
    ...factoryMappingForKey(key, model.firmware().keys.pro),
  });

  return {
    actionGroups,
    actions,
    factoryEntry,

    keyLegends() {
      const offered = actions();
      const keyMap = runtime.keyMaps[runtime.layer];
      const { pro, via } = model.firmware().keys;
      return new Map(
        (state.layout?.keys ?? []).map((key) => {
          const mapping = keyMap?.get(key.index);
          const legend = mechanicalKeyLegend(key, mapping, {
            ...{ pro, via },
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
