/*
 * Merges the account's stored devices with the keyboard that is plugged in. The records go into a
 * map first and the connected keyboard last, so it replaces a record of the same model but can
 * take over its name. Connected devices then move to the front, and `withFinishes` goes through
 * the list in that order, which lets the connected board choose its finish first.
 */
import type { AccountPeripheral } from "../../../core/state/device-library";
import { catalogModelKeyForModel, PERIPHERAL_KEYBOARD, peripheralModel, type Skin } from "../../../registry";

/** A device in the list of the account's dialog. */
export interface AccountDevice {
  readonly peripheralType: string;
  readonly modelKey: string;
  readonly name: string;
  readonly connected: boolean;
  /** The model that its card shows. */
  readonly catalogModelKey: string;
  /**
   * The ID of the finish, or empty if the device isn't a keyboard or its model isn't known.
   */
  readonly skin: string;
}

interface Connected {
  readonly modelKey: string;
  readonly name: string;
}

/** Returns one device for each model, beginning with the connected keyboard. */
export function accountDeviceEntries(
  records: readonly AccountPeripheral[],
  connected: Connected | null,
): AccountDevice[] {
  const entries = new Map<string, AccountDevice>();
  const put = (type: string, modelKey: string, name: string, isConnected: boolean) => {
    // The type is part of the key, so a keyboard and another device with the same model key stay
    // separate.
    const key = `${type} ${modelKey}`;
    // An earlier entry can lend its name: a record called "Desk" followed by a connected keyboard
    // with a blank name gives one connected device called "Desk".
    const known = entries.get(key);
    const fallback = (type === PERIPHERAL_KEYBOARD && peripheralModel(modelKey)?.displayName) || modelKey;
    entries.set(key, {
      peripheralType: type,
      modelKey,
      name: name.trim() || known?.name || fallback,
      connected: isConnected,
      catalogModelKey: (type === PERIPHERAL_KEYBOARD && catalogModelKeyForModel(modelKey)) || modelKey,
      skin: "",
    });
  };
  for (const { peripheral_type, model_key, display_name } of records) {
    put(peripheral_type || "device", model_key || "unknown", display_name ?? "", false);
  }
  if (connected) put(PERIPHERAL_KEYBOARD, connected.modelKey, connected.name, true);
  const all = [...entries.values()];
  return withFinishes([
    ...all.filter((entry) => entry.connected),
    ...all.filter((entry) => !entry.connected),
  ]);
}

/** Gives boards of the same catalog model different finishes, as long as there are enough. */
function withFinishes(entries: readonly AccountDevice[]): AccountDevice[] {
  // Finishes already given away, by catalog model.
  const used = new Map<string, Set<string>>();
  return entries.map((entry) => {
    const { catalogModelKey, modelKey, peripheralType, name } = entry;
    const model = peripheralModel(catalogModelKey) ?? peripheralModel(modelKey);
    if (peripheralType !== PERIPHERAL_KEYBOARD || !model) return entry;
    const taken = used.get(catalogModelKey) ?? new Set();
    used.set(catalogModelKey, taken);
    const isFree = ([id]: Skin) => !taken.has(id);
    const named = model.skins.find(([, label]) => name.toLowerCase().endsWith(label.toLowerCase()));
    // The finish named at the end of the device's name wins if it is free, then the first free
    // one. With the finishes Black and White, two boards whose names end in "White" get White and
    // Black. A third one gets White again, because nothing is free.
    const finish = (named && isFree(named) && named) || model.skins.find(isFree) || named || model.skins[0];
    if (!finish) return entry;
    const [skin, label] = finish;
    taken.add(skin);
    // A single board keeps its own name. Several of the same catalog model are named after their
    // finish, so that the user can tell them apart.
    const isAlone = entries.filter((other) => other.catalogModelKey === catalogModelKey).length === 1;
    return { ...entry, skin, name: isAlone ? name : `${model.displayName} ${label}` };
  });
}
