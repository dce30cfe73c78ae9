import type { FirmwareSession, OnBoardAction } from "../../core/state/firmware";
import type { SettingsGroup } from "../../core/state/he-settings";
import { errorMessage, setText } from "../../core/texts";
import { gamepadTargetForMapping } from "../../devices/he-keyboard/controller-modes";
import {
  type AdvancedKeySlot,
  type HeSdkManager,
  type KeyLayer,
  placed,
  type SdkKey,
} from "../../devices/he-keyboard/sdk-types";
import { advancedTypeOf } from "../../he-workspace/advanced/bindings";
import { payloadOf, readAdvancedPool, SAVE } from "../../he-workspace/advanced/stored-slots";
import { normalizeMappedKey } from "../../he-workspace/keymap/mapped-keys";
import { keyCodeByHidCode, remapKeyByCode } from "../../he-workspace/keys/library";
import { type SdkKeySource, toSdkKey } from "../../he-workspace/keys/sdk-keys";
import type { FirmwareContext } from "./context";
import { canBeWritten, LAYERS, missingActions, onBoardActions, slotEssence } from "./on-board-actions";

/**
 * Restores combos, macros and advanced keys through the SDK, never as bytes from the old firmware. Reads the keyboard
 * afterwards to see what it has stored.
 */
export interface FirmwareOnBoardRestore {
  /** Shows, before an update, what will happen to the combos, macros and advanced keys that the page knows. */
  showOnBoardNote(): void;
  /**
   * Reads these actions from the keyboard, or uses what the page knows if it doesn't answer. Returns null if that isn't
   * enough.
   */
  readOnBoardActions(): Promise<OnBoardAction[] | null>;
  /** Writes the actions. Returns the names of those that the keyboard doesn't have afterwards. */
  writeOnBoardActions(actions: readonly OnBoardAction[]): Promise<string[]>;
  /** Restores an update's actions, once. Failures are noted in the session, and the update continues. */
  restoreOnBoardActionsAfterFirmware(session: FirmwareSession): Promise<void>;
}

/** Attempts, because answers may get lost. */
const ATTEMPTS = 2;

type Groups = ReadonlySet<SettingsGroup>;

export function createFirmwareOnBoardRestore(context: FirmwareContext): FirmwareOnBoardRestore {
  const { state, dom, page, parts } = context;
  const sdkKey = (source: SdkKeySource): SdkKey => toSdkKey(page.core.sdkExports(), source);

  /** Returns a layer as in keyboard mode. A game controller's controls may cover actions that the update erases. */
  const withoutControls = (layer: KeyLayer) =>
    new Map(
      [...state.keyMaps[layer]].map(([index, action]) => {
        const covered = gamepadTargetForMapping(action) && page.keymap.coveredAction(index, layer);
        return [index, covered ? normalizeMappedKey(state, covered) : action];
      }),
    );

  const actionsOf = (known: Groups) =>
    onBoardActions({
      keyMaps: { default: withoutControls("default"), fn: withoutControls("fn") },
      layout: state.layout,
      macros: known.has("macros") ? state.macros : [],
      advancedKeys: known.has("advancedKeys") ? state.advancedKeys : [],
    });

  /** Returns null if the keyboard doesn't report what its keys do. Groups in `known` aren't read. */
  async function read(known: Groups): Promise<OnBoardAction[] | null> {
    if (!page.core.hasDevice()) return null;
    const groups = new Set(known);
    const reads: [SettingsGroup, () => Promise<unknown>][] = [
      ["macros", page.advanced.readMacros],
      ["advancedKeys", page.advanced.readAdvancedKeys],
      ["keyMap", () => page.keymap.reloadKeyMap("default")],
      ["fnKeyMap", () => page.keymap.reloadKeyMap("fn")],
    ];
    for (const [group, ask] of reads) if ((await ask()) || (await ask())) groups.add(group);
    return groups.has("keyMap") && groups.has("fnKeyMap") ? actionsOf(groups) : null;
  }

  /** Returns the slots' new numbers by their old ones. */
  async function saveSlots(
    manager: HeSdkManager,
    slots: readonly AdvancedKeySlot[],
  ): Promise<Map<number, number>> {
    const places = new Map<number, number>();
    const pool = new Map((await readAdvancedPool(manager)).map((slot) => [slot.index, slot]));
    for (const slot of slots) {
      if (places.has(slot.index)) continue;
      const held = pool.get(slot.index);
      if (held && slotEssence(held) === slotEssence(slot)) {
        places.set(slot.index, slot.index);
        continue;
      }
      const type = advancedTypeOf(slot) as keyof typeof SAVE;
      const payload = { ...payloadOf(slot, sdkKey), ...(!held && { index: slot.index }) };
      const saved = placed(await page.core.writeHardware(`${type} save`, () => manager[SAVE[type]](payload)));
      if (saved) places.set(slot.index, saved.index);
    }
    return places;
  }

  async function bind(
    manager: HeSdkManager,
    { key, combo, macro, slot }: OnBoardAction,
    places: ReadonlyMap<number, number>,
  ): Promise<unknown> {
    const layer = key?.layer ?? "default";
    const target = state.layout?.keys.find(({ index }) => index === key?.index);
    if (!target) throw new Error("The keyboard doesn't have this key.");
    if (combo) {
      const keys = combo.map((hidCode) =>
        sdkKey(remapKeyByCode(state, keyCodeByHidCode(state, hidCode)) ?? { hidCode }),
      );
      return manager.setComboKey({ keyIndex: target.index, keys, layer });
    }
    if (macro) {
      const steps = macro.steps.map((step) => ({ ...step, key: sdkKey(step.key) }));
      const { type, count } = macro;
      const spec = { key: sdkKey(target), macroValue: { steps }, macroKey: { type, count } };
      return manager.setMacroValue(spec, layer);
    }
    const index = places.get(slot?.index ?? -1);
    if (index === undefined) throw new Error("The advanced key's settings weren't saved.");
    return manager.setAdvancedKeys({ key: sdkKey(target), advKey: { index }, layer });
  }

  async function write(actions: readonly OnBoardAction[]): Promise<void> {
    const slots = actions.flatMap(({ slot }) => slot ?? []);
    const places =
      (slots.length > 0 &&
        (await page.core.writeHardware("Advanced keys", () =>
          page.keymap.inKeyMapTurn((manager) => saveSlots(manager, slots)),
        ))) ||
      new Map<number, number>();
    const bindAll = (layer: KeyLayer, bound: readonly OnBoardAction[]) =>
      page.keymap.bindKeysVerified("Macros and advanced keys", layer, async (manager) => {
        for (const action of bound) {
          await page.core.writeHardware(action.name, () => bind(manager, action, places));
        }
        // All actions are compared together at the end.
        return [];
      });
    for (const layer of LAYERS) {
      const bound = actions.filter(({ key }) => key?.layer === layer);
      if (bound.length > 0) await bindAll(layer, bound);
    }
  }

  async function writeOnBoardActions(actions: readonly OnBoardAction[]): Promise<string[]> {
    if (actions.length === 0) return [];
    for (let attempt = 0; ; attempt += 1) {
      const missing = missingActions(actions, (await read(new Set())) ?? []);
      const writable = missing.filter(canBeWritten);
      if (writable.length === 0 || attempt === ATTEMPTS || !page.core.hasDevice()) {
        return missing.map(({ name }) => name);
      }
      await write(writable);
    }
  }

  return {
    showOnBoardNote() {
      const known = actionsOf(page.readIn.readSettings().groups);
      const lost = known.filter((action) => !canBeWritten(action)).map(({ name }) => name);
      dom.firmwareOnBoardNote.hidden = known.length === lost.length;
      dom.firmwareLossNote.hidden = lost.length === 0;
      setText(
        dom.firmwareLossNote,
        `The update will erase these, and Studio can't restore them: ${lost.join(", ")}.`,
      );
    },

    readOnBoardActions: () => read(page.readIn.readSettings().groups),
    writeOnBoardActions,

    async restoreOnBoardActionsAfterFirmware({ onBoardActions = [], lostActions, settingsRestored }) {
      if (lostActions || onBoardActions.length === 0) return;
      let lost = onBoardActions.map(({ name }) => name);
      // If the profile doesn't belong to the keyboard, neither do its keys.
      if (settingsRestored) {
        const message = "Restoring macros, combos and advanced keys…";
        parts.setFirmwareRuntime({ phase: "restoring", busy: true, error: "", message });
        lost = await writeOnBoardActions(onBoardActions);
        // If the cable was pulled, the restore starts over when the keyboard is back.
        if (!page.core.hasDevice()) return;
      }
      if (lost.length > 0) page.core.log("Not restored after the firmware update", lost.join(", "));
      try {
        await parts.updateFirmwareSession({ lostActions: lost });
      } catch (error) {
        const { session } = state.firmwareUpdate;
        if (session) parts.setFirmwareRuntime({ session: { ...session, lostActions: lost } });
        page.core.log("Firmware session not saved", errorMessage(error));
      }
    },
  };
}
