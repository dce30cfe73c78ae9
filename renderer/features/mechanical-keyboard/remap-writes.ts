import type { MechanicalKeyEntry, MechanicalManager } from "../../devices/mechanical-manager";
import { vo61ViaWriteLayers } from "../../devices/pro-keyboard/vo61-via-layers";
import type { LayoutKey } from "../../registry/key-records";
import type { KeyAction } from "./action-tables";
import type { MechanicalContext } from "./context";
import { defaultEntry, sameEntry } from "./default-mappings";
import { readHeld, writeProblem } from "./read-back";
import { byIndex, isOpen, type KeyMap, keepEdits } from "./runtime";

export interface RemapWrites {
  /** Returns whether the key has the action that a reset would restore. */
  hasDefaultMapping(key: LayoutKey, layer: number): boolean;
  /** Assigns an action to the selected keys on the layer on screen. Returns false if there is nothing to do. */
  applyRemap(action: KeyAction): Promise<boolean>;
  resetSelectedRemap(): Promise<boolean>;
}

interface KeyWrite {
  entriesOn(layer: number): MechanicalKeyEntry[];
  /** End of the error message about a key. */
  failure: string;
  /** Returns the log entry for a successful write. `pair` names the layers if there are two. */
  done(pair: string): readonly [title: string, detail: string];
}

export function createRemapWrites(context: MechanicalContext): RemapWrites {
  const { ports, model, runtime, parts } = context;

  /** Reads a layer. The page only shows what was read back. */
  async function readLayer(
    manager: MechanicalManager,
    layer: number,
    problem: Error | null,
  ): Promise<KeyMap> {
    const read = byIndex(await readHeld(manager, problem, () => manager.readKeyMap(layer)));
    if (runtime.manager === manager) {
      runtime.keyMaps[layer] = read;
      if (runtime.hardware) runtime.hardware.keyMaps[layer] = byIndex(read.values());
    }
    return read;
  }

  async function writeLayer(
    manager: MechanicalManager,
    layer: number,
    entries: readonly MechanicalKeyEntry[],
    failure: string,
  ): Promise<void> {
    if (runtime.hardware) runtime.hardware.keyMaps[layer] = new Map();
    const problem = await writeProblem(async () => {
      for (const entry of entries) await manager.writeKey(entry, layer);
    });
    const findMissing = async () => {
      const read = await readLayer(manager, layer, problem);
      return entries.find((entry) => !sameEntry(read.get(entry.index), entry));
    };
    // Some keyboards' answers don't say what they answer, so look twice before the profile loses anything.
    const missing = (await findMissing()) && (await findMissing());
    if (missing) {
      throw problem ?? new Error(`${model.label()} layer ${layer} key ${missing.index} ${failure}`);
    }
  }

  /** Writes actions when it is their turn. The keys are those that were selected at the time of the call. */
  async function write(keys: readonly LayoutKey[], { entriesOn, failure, done }: KeyWrite): Promise<boolean> {
    const { manager, layer: shown, underWay } = runtime;
    if (keys.length === 0) return false;
    const layers = model.firmware().layers.paired ? vo61ViaWriteLayers(shown) : [shown];
    const writes = layers.map((layer) => [layer, entriesOn(layer)] as const);
    for (const [layer, entries] of writes) {
      for (const entry of entries) underWay.keyMaps[layer]?.set(entry.index, entry);
    }
    if (!manager) {
      keepEdits(runtime);
      parts.renderKeyboard();
      ports.saveActiveProfile();
      return true;
    }
    const endWrite = ([layer, entries]: (typeof writes)[number]) => {
      const keyMap = underWay.keyMaps[layer];
      // A newer choice for the same key is still under way.
      for (const entry of entries) if (keyMap?.get(entry.index) === entry) keyMap.delete(entry.index);
    };
    const writeAll = async () => {
      if (runtime.manager !== manager) return false;
      try {
        for (const [layer, entries] of writes) await writeLayer(manager, layer, entries, failure);
      } finally {
        // After a pulled cable, the profile keeps the actions.
        if (isOpen(manager)) writes.forEach(endWrite);
        parts.renderKeyboard();
        // After a failure too: the keyboard may have taken some of the actions.
        if (runtime.manager === manager) ports.saveActiveProfile();
      }
      if (runtime.manager !== manager) return false;
      ports.log(...done(layers.length > 1 ? " · Windows and macOS layers" : ""));
      return true;
    };
    return parts.inTurn(writeAll);
  }

  function resetEntry(key: LayoutKey, layer: number): MechanicalKeyEntry {
    const entry = defaultEntry(context, key, layer);
    if (!entry) throw new Error(`${model.label()} layer ${layer} factory mapping is unavailable.`);
    return entry;
  }

  return {
    hasDefaultMapping(key, layer) {
      const expected = defaultEntry(context, key, layer);
      return expected !== null && sameEntry(runtime.keyMaps[layer]?.get(key.index), expected);
    },

    applyRemap({ type, code1, code2, code3 }) {
      const keys = parts.selectedKeys();
      const entries = keys.map(({ index }) => ({ index, type, code1, code2, code3 }));
      const count = `${keys.length} ${model.label()} ${keys.length === 1 ? "key" : "keys"}`;
      return write(keys, {
        entriesOn: () => entries,
        failure: "did not verify after remapping.",
        done: (pair) => ["Key mapping applied", `${count}${pair} verified.`],
      });
    },

    resetSelectedRemap() {
      const keys = parts.selectedKeys();
      const count = keys.length === 1 ? "1 key" : `${keys.length} keys`;
      return write(keys, {
        entriesOn: (layer) => keys.map((key) => resetEntry(key, layer)),
        failure: "did not return to its default mapping.",
        done: (pair) => ["Key mapping reset", `${count}${pair} restored.`],
      });
    },
  };
}
