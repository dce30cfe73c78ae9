import type { Studio } from "../../core/page";
import type { KeyMapUpdate } from "../../core/state/keys";
import { errorMessage } from "../../core/texts";
import { gamepadTargetForMapping } from "../../devices/he-keyboard/controller-modes";
import { hasNativeSlotTranslation } from "../../devices/he-keyboard/key-addresses";
import type { HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { pause } from "../../devices/hid/pause";
import { saveLostActions } from "../advanced/lost-actions";
import { cleanupHoldsKeys } from "../cleanup/holds-keys";
import { hasFixedFnLayer } from "../keys/display";
import { keyNames } from "../keys/layout";
import { toSdkKey } from "../keys/sdk-keys";
import { tryTwice } from "../setting-write";
import type { CoveredActions } from "./covered-actions";
import { type KeyMapRead, type LayerReadOptions, readCleanupLayer, writeCleanupLayer } from "./layer-io";
import { applyLocalKeyUpdates, gamepadMappingMismatches } from "./mapped-keys";

export interface KeyWrites {
  /** Reads one layer from the keyboard, slot by slot. */
  readFirmwareKeyMap(layer: KeyLayer, options?: LayerReadOptions): Promise<KeyMapRead>;
  /**
   * Reads a setting again after a failure, when the keyboard may have the old values, the new ones or some of both.
   * Returns null if that fails too.
   */
  readAgain<Result>(label: string, read: (manager: HeSdkManager) => Promise<Result>): Promise<Result | null>;
  /**
   * Reads a layer of the key map again after a failed write, and shows it. With `written`, only that write's keys change
   * on the page. Returns null if the read fails.
   */
  reloadKeyMap(layer: KeyLayer, written?: readonly KeyMapUpdate[]): Promise<KeyMapRead | null>;
  /**
   * Changes what keys do. Nothing else writes keys. Returns true once the keyboard has been read back with the new
   * actions, which are then in the page's key map. Without a keyboard only the page changes, which counts as success.
   */
  writeKeyMappingsVerified(
    label: string,
    updates: readonly KeyMapUpdate[],
    layer?: KeyLayer,
    options?: KeyWriteOptions,
  ): Promise<boolean>;
  /**
   * Like `writeKeyMappingsVerified`, for actions that only one of the SDK's functions can write. `write` calls it and
   * returns the actions that the keys should have then. Without a keyboard nothing changes.
   */
  bindKeysVerified(label: string, layer: KeyLayer, write: KeyWrite): Promise<boolean>;
}

interface KeyWriteOptions {
  /** Reads the keys again after this time too, because some keyboards need it to store them. */
  persistenceDelayMs?: number;
  /** An option of the SDK for keys that the user remaps or resets. */
  all?: boolean;
  /** Writes the keys once more if the first time fails, before any later change. */
  secondTry?: boolean;
}

type KeyWrite = (manager: HeSdkManager) => Promise<readonly KeyMapUpdate[]>;

export function createKeyWrites(
  studio: Studio,
  { coverActions, uncoverActions }: Pick<CoveredActions, "coverActions" | "uncoverActions">,
): KeyWrites {
  const { state, page } = studio;

  async function writeAndReadBack(
    manager: HeSdkManager,
    write: KeyWrite,
    layer: KeyLayer,
    persistenceDelayMs: number,
  ): Promise<{ read: KeyMapRead; updates: readonly KeyMapUpdate[] }> {
    const device = manager.hidDevice;
    const updates = await write(manager);
    const includeFixedFn = layer === "default" && hasFixedFnLayer(state.layoutName);
    const readBack = async (failure: string) => {
      const read = await readCleanupLayer(studio, manager, layer, { includeFixedFn });
      const refused = gamepadMappingMismatches(state, read.recKeys, updates, layer);
      if (refused.length === 0) return { read, updates };
      const keys = refused.length === 1 ? "1 key" : `${refused.length} keys`;
      throw new Error(
        `${failure} for ${keys}. Not changed: ${keyNames(
          state,
          refused.map(({ index }) => index),
        )}.`,
      );
    };

    const read = await readBack("Firmware read-back failed");
    if (!persistenceDelayMs) return read;
    await pause(persistenceDelayMs);
    if (!page.core.hasDevice() || manager.hidDevice !== device) {
      throw new Error("Keyboard disconnected before the preset was saved.");
    }
    return readBack("Firmware persistence check failed");
  }

  async function writeVerified(
    label: string,
    layer: KeyLayer,
    write: KeyWrite,
    { persistenceDelayMs = 0, secondTry = false }: KeyWriteOptions = {},
  ): Promise<boolean> {
    const read = await page.core.writeHardware(label, () =>
      page.keymap.inKeyMapTurn(async (manager) => {
        const device = manager.hidDevice;
        const mayTryAgain = () => secondTry && page.core.hasDevice() && manager.hidDevice === device;
        const { read, updates } = await tryTwice(mayTryAgain, () =>
          writeAndReadBack(manager, write, layer, persistenceDelayMs),
        );
        // Still in the same turn, so that no later change is on the keyboard yet.
        page.keymap.ingestKeyMap(read, layer, updates);
        uncoverActions(updates, layer);
        return read;
      }),
    );
    if (!read) return false;
    page.readIn.checkLater(layer === "fn" ? "fnKeyMap" : "keyMap");
    const mayHaveLostFn = layer === "default" && hasFixedFnLayer(state.layoutName);
    return mayHaveLostFn ? page.keymap.repairDt61PhysicalFnBinding(read) : true;
  }

  const readAgain: KeyWrites["readAgain"] = async (label, read) => {
    const attempt = async () =>
      page.core.hasDevice() && !cleanupHoldsKeys(state) ? page.keymap.inKeyMapTurn(read) : null;
    try {
      return await attempt().catch(async () => {
        // If the keyboard is back after the pause, it doesn't have its profile yet.
        if (!page.core.hasDevice()) return null;
        await pause(RECOVERS_WITHIN);
        return attempt();
      });
    } catch (error) {
      page.core.log(`${label} failed`, errorMessage(error));
      return null;
    }
  };

  const reloadKeyMap: KeyWrites["reloadKeyMap"] = (layer, written) =>
    readAgain("Key map read", async (manager) => {
      const read = await readCleanupLayer(studio, manager, layer);
      page.keymap.ingestKeyMap(read, layer, written);
      return read;
    });

  return {
    readAgain,
    reloadKeyMap,

    async bindKeysVerified(label, layer, write) {
      let updates: readonly KeyMapUpdate[] = [];
      const bound = await writeVerified(label, layer, async (manager) => {
        await saveLostActions(studio, manager);
        updates = await write(manager);
        return updates;
      });
      if (!bound) {
        await reloadKeyMap(layer);
        return false;
      }
      if (layer === "default") page.gamepad?.recordGamepadPresetEntries(state.gamepadMode, updates);
      page.readIn.checkLater("macros", "advancedKeys");
      return true;
    },

    readFirmwareKeyMap: (layer, options) =>
      page.keymap.inKeyMapTurn((manager) => readCleanupLayer(studio, manager, layer, options)),

    async writeKeyMappingsVerified(label, updates, layer = state.layer, options = {}) {
      if (updates.length === 0) return true;
      if (!page.core.hasDevice()) {
        applyLocalKeyUpdates(state, updates, layer);
        page.core.log(`${label} staged`, "Connect a keyboard to sync.");
        return true;
      }
      const write: KeyWrite = async (manager) => {
        if (updates.some(({ mapping }) => gamepadTargetForMapping(mapping)))
          coverActions((await readCleanupLayer(studio, manager, layer)).recKeys, updates, layer);
        await writeKeymapPayload(studio, manager, updates, layer, options.all);
        return updates;
      };
      return writeVerified(label, layer, write, options);
    },
  };
}

/** Milliseconds before a failed read is tried again. The fault that broke a write may also break the read after it. */
const RECOVERS_WITHIN = 500;

/** Writes key actions without reading them back. Call this inside a turn on the keyboard. */
async function writeKeymapPayload(
  studio: Studio,
  manager: HeSdkManager,
  updates: readonly KeyMapUpdate[],
  layer: KeyLayer,
  all = false,
): Promise<void> {
  const sdk = studio.page.core.sdkExports();
  const entries = updates.map(({ index, mapping }) => ({ index, key: toSdkKey(sdk, { ...mapping, index }) }));
  // The SDK writes whole key maps by layout index. On boards with other slots it would overwrite slots that aren't
  // keys.
  if (hasNativeSlotTranslation(studio.state.layoutName)) {
    const keys = entries.map(({ index, key }) => [index, key] as const);
    await writeCleanupLayer(studio, manager, layer, keys);
  } else await manager.setKey(entries, layer, { refresh: false, all });
}
