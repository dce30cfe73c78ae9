import type { Studio } from "../../core/page";
import type { KeyMapUpdate, MappedKey } from "../../core/state/keys";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";
import { cleanupHoldsKeys, KEYS_ARE_HELD } from "../cleanup/holds-keys";
import { factoryKeyForLayer, getDisplayKey } from "../keys/display";
import { keyIdentity } from "../keys/library";
import { getSelectedKeys, keymapTargetKeys, keymapUnavailableMessage } from "../keys/roles";
import { writeControllerTarget } from "./controller-remap";
import type { KeyMap } from "./key-map";
import { gamepadMappingMismatches } from "./mapped-keys";
import { rememberRemapTarget } from "./recent-remaps";
import { dropStagedRemap, resetRemapSearch } from "./staged";

export interface Remap {
  /** Stages an action for the selected keys. If all of them already have it, clears the staged action. */
  selectPendingKey(action: MappedKey): void;
  /** Like `selectPendingKey`, but logs under `source` and returns false if no selected key can take an action. */
  stageRemapForSelection(action: MappedKey, source: string): boolean;
  clearPendingRemap(): void;
  /** Assigns the staged action to the selected keys. Returns whether there was anything to write. */
  applyKeyMapping(): Promise<boolean>;
  /** Restores the factory action of the selected keys. */
  resetKeyMapping(): Promise<boolean>;
}

export function createRemap(studio: Studio, { holdKeyUpdates }: Pick<KeyMap, "holdKeyUpdates">): Remap {
  const { state, page } = studio;
  let latestEdit = 0;

  /** Returns the selected keys that can take an action. If there are none, logs the reason under `source`. */
  function targets(source: string): LayoutKey[] {
    const selected = getSelectedKeys(state);
    const keys = keymapTargetKeys(state, selected);
    const [first] = selected;
    if (keys.length === 0 && first) page.core.log(source, keymapUnavailableMessage(state, first));
    return keys;
  }

  function showStaged(): void {
    if (state.activeTab === "keymap") page.keymap.renderKeyGroups();
    page.gamepad?.renderGamepadControls();
    page.keymap.renderRemapPalette();
  }

  function selectPendingKey({ groupName: _, ...action }: MappedKey): void {
    const keys = state.activeTab === "keymap" ? keymapTargetKeys(state) : [];
    const identity = keyIdentity(action);
    const isThere = (key: LayoutKey) => keyIdentity(getDisplayKey(state, key)) === identity;
    state.pendingKey = keys.length > 0 && keys.every(isThere) ? null : action;
    resetRemapSearch(state);
    showStaged();
  }

  /** Shows the change at once and writes it after all earlier ones. Returns whether the keys have their actions now. */
  async function write(
    label: string,
    updates: readonly KeyMapUpdate[],
    layer: KeyLayer,
    staged: MappedKey | null,
    all = true,
  ): Promise<boolean> {
    if (cleanupHoldsKeys(state)) return page.keymap.writeKeyMappingsVerified(label, updates, layer);
    latestEdit += 1;
    const edit = latestEdit;
    const settle = holdKeyUpdates(updates, layer);
    dropStagedRemap(state);
    page.heWorkspace.renderKeyboard();
    const options = { all, secondTry: true };
    const confirmed = await page.keymap.writeKeyMappingsVerified(label, updates, layer, options);
    const wasOpen = page.core.hasDevice();
    const written = confirmed || (wasOpen && (await keyboardHolds(updates, layer)));
    // A refused action must not stay on the page, even if the keyboard can't be read either. A disconnected keyboard gets
    // the change when it reconnects.
    settle(written || !wasOpen || !page.core.hasDevice());
    // The log's last line should be the result, and so far that is a failure.
    if (written && !confirmed) page.core.log(`${label} synced`);
    if (!written && edit === latestEdit && page.core.hasDevice()) offerAgain(staged, updates, layer);
    // The keys don't play controls any more.
    if (written && layer === "default") page.gamepad?.recordGamepadPresetEntries(state.gamepadMode, updates);
    page.heWorkspace.renderKeyboard();
    return written;
  }

  /** Returns false if the keyboard is disconnected. The change then stays on the page and in the profile. */
  async function keyboardHolds(updates: readonly KeyMapUpdate[], layer: KeyLayer): Promise<boolean> {
    const read = await page.keymap.reloadKeyMap(layer, updates);
    return read !== null && gamepadMappingMismatches(state, read.recKeys, updates, layer).length === 0;
  }

  /**
   * Stages an action that couldn't be written again, so that one click retries it, unless the user has done something
   * else since.
   */
  function offerAgain(staged: MappedKey | null, updates: readonly KeyMapUpdate[], layer: KeyLayer): void {
    const selected = keymapTargetKeys(state).map(({ index }) => index);
    const isSame = selected.join() === updates.map(({ index }) => index).join() && state.layer === layer;
    if (isSame && !state.pendingKey) state.pendingKey = staged;
  }

  return {
    selectPendingKey,

    stageRemapForSelection(action, source) {
      if (cleanupHoldsKeys(state)) {
        page.core.log(source, KEYS_ARE_HELD);
        return false;
      }
      if (getSelectedKeys(state).length === 0) page.core.log(source, "Select a key first.");
      if (targets(source).length === 0) return false;
      selectPendingKey(action);
      return true;
    },

    clearPendingRemap() {
      dropStagedRemap(state);
      showStaged();
    },

    async applyKeyMapping() {
      const { pendingKey: action, layer } = state;
      if (!action) return false;
      const updates = targets("Key mapping skipped").map(({ index }) => ({ index, mapping: { ...action } }));
      if (updates.length === 0) return false;
      if (action.gamepadMode) return writeControllerTarget(studio, action, updates, layer);
      rememberRemapTarget(state, action);
      if (await write("Key mapping", updates, layer, action)) page.profiles?.saveActiveProfile();
      return true;
    },

    async resetKeyMapping() {
      const { layer } = state;
      const keys = targets("Default mapping skipped");
      if (keys.length === 0) return false;
      const updates = keys.map((key) => ({
        index: key.index,
        mapping: factoryKeyForLayer(state, key, layer),
      }));
      const playedController = keys.some((key) => getDisplayKey(state, key).gamepadMode);
      if (await write("Default mapping", updates, layer, null, !playedController))
        page.profiles?.saveActiveProfile();
      return true;
    },
  };
}
