/*
 * Brings a keyboard in line with a profile, one part after another, starting from the mirror of
 * what the keyboard holds. Layers, colors, macros and settings that already match are skipped.
 * Otherwise their part of the mirror is emptied before the write and filled from what is read
 * back, so a failed write leaves it unknown and `knownHardware` reads the keyboard again next
 * time. The manager and the mirror must stay the current ones throughout, or the remaining parts
 * are abandoned.
 */
import { errorMessage } from "../../core/texts";
import { sameBytes } from "../../devices/hid/bytes";
import type { MechanicalKeyEntry, MechanicalManager } from "../../devices/mechanical-manager";
import { normalizeProSeriesAccentLighting } from "../../devices/pro-keyboard/pro-series-lighting";
import type { MechanicalContext } from "./context";
import { sameAction } from "./default-mappings";
import { differingFields } from "./hardware-read";
import { storesSleepTimes, withoutSleepTimes } from "./keyboard-settings";
import { keyColorEntries, keyMapEntries, type SavedSettings } from "./profile-data";
import { byIndex, type HardwareMirror, isOpen } from "./runtime";

const DISCONNECTED = "Keyboard disconnected during profile synchronization.";
const LAYERS = ["base-layer keymap", "Fn-layer keymap", "Fn 2-layer keymap", "Fn 3-layer keymap"];

/**
 * Writes the parts of a profile that the keyboard doesn't have yet, and reads each back. Settings that aren't in the
 * profile stay unchanged. If a part fails, the others are still written, and the error is thrown at the end.
 */
export async function writeProfile(
  context: MechanicalContext,
  manager: MechanicalManager,
  saved: SavedSettings,
): Promise<void> {
  const { model, runtime, parts } = context;
  const { macroData } = saved;
  // Check the image before writing anything: an incomplete one would be useless.
  if (macroData) parts.macroMemory().validate?.(macroData, manager.macroMemoryBytes);

  const hardware = await knownHardware(context, manager);
  // Comparing the mirror too stops the writing if another one has replaced it, since the steps
  // below would then update an object that nobody uses.
  const isThere = () => runtime.manager === manager && runtime.hardware === hardware && isOpen(manager);
  const whileThere = <Result>(step: () => Promise<Result>): Promise<Result> => {
    if (isThere()) return step();
    throw new Error(DISCONNECTED);
  };
  const failures: string[] = [];
  // Collects the error of a refused part so that the next one still gets its turn. Once the
  // keyboard is gone, the error ends the whole run instead, because each further part would fail
  // as well.
  const attempt = async (part: () => Promise<unknown>) => {
    try {
      await part();
    } catch (error) {
      if (!isThere()) throw error;
      failures.push(errorMessage(error));
    }
  };

  /** Writes key actions or colors if the keyboard has different ones. */
  async function hold<Entry extends { readonly index: number }>(
    label: string,
    wanted: readonly Entry[] | null | undefined,
    { known, write, readAgain }: EntryStore<Entry>,
  ): Promise<void> {
    // Layers that the profile doesn't have are null and end here, as do those whose entries the
    // keyboard already holds.
    if (!wanted || !firstMissing(wanted, known())) return;
    await whileThere(() => write(wanted));
    await whileThere(readAgain);
    const missing = firstMissing(wanted, known());
    if (missing) {
      throw new Error(`${model.label()} ${label} did not verify at key ${missing.index}.`);
    }
  }

  for (const [layer, wanted] of wantedLayers(context, hardware, saved).entries()) {
    await attempt(() =>
      hold(LAYERS[layer] ?? "keymap", wanted, {
        known: () => keyMapEntries(context, hardware.keyMaps[layer]?.values() ?? []),
        write: (entries) => {
          // Must come before the write: if that fails halfway, the old entries would pass for the
          // keyboard's current ones. An empty layer makes `knownHardware` read again.
          hardware.keyMaps[layer] = new Map();
          return manager.writeKeyMap(entries, layer);
        },
        async readAgain() {
          hardware.keyMaps[layer] = byIndex(await manager.readKeyMap(layer));
        },
      }),
    );
  }
  await attempt(() =>
    hold("per-key colors", model.can("perKeyLighting") ? saved.keyColors : null, {
      known: () => keyColorEntries(context, hardware.keyColors.values()),
      write: (entries) => {
        hardware.keyColors = new Map();
        return manager.writeKeyColors(entries);
      },
      async readAgain() {
        hardware.keyColors = byIndex(await manager.readKeyColors());
      },
    }),
  );

  const lighting = saved.lighting && { ...saved.lighting, paletteIndex: 0 };
  if (lighting) await attempt(() => whileThere(() => parts.holdLighting(lighting, manager)));
  const accentLight = saved.knobLighting && normalizeProSeriesAccentLighting(model.key(), saved.knobLighting);
  if (accentLight) {
    await attempt(() => whileThere(() => parts.holdKnobLighting(accentLight, manager)));
  }

  await attempt(async () => {
    if (!macroData || sameBytes(macroData, hardware.macroData ?? [])) return;
    // Stays null if the write or the comparison fails. The profile driver takes that as refused
    // macros and keeps them on the page.
    hardware.macroData = null;
    await whileThere(() => manager.writeMacroData(macroData));
    const found = await whileThere(() => manager.readMacroData());
    if (!sameBytes(found, macroData)) throw new Error(`${model.label()} macro memory did not verify.`);
    hardware.macroData = Array.from(found);
  });

  await attempt(async () => {
    // Sleep times are dropped for keyboards that don't store them. They would differ from the
    // configuration each time and cause a needless write.
    const settings = storesSleepTimes(hardware.config) ? saved.settings : withoutSleepTimes(saved.settings);
    const fields = Object.keys(settings);
    if (differingFields(fields, settings, hardware.config ?? {}).length === 0) return;
    // Marks the configuration as unknown until the verified one arrives.
    hardware.config = null;
    hardware.config = await whileThere(() => parts.writeVerifiedSettings(settings, manager));
  });
  // Reached only while the keyboard is still there, so this one message names each part that
  // failed.
  if (failures.length > 0) throw new Error(failures.join(" "));
}

/**
 * Access to one layer or to the key colors, which lets `hold` compare, write and check both in the
 * same way.
 */
interface EntryStore<Entry> {
  /** Returns the entries that were last read from the keyboard. */
  known(): readonly Entry[];
  write(entries: readonly Entry[]): Promise<void>;
  readAgain(): Promise<void>;
}

/** Returns what the keyboard has. After a failed write it must be read again. */
export async function knownHardware(
  { model, runtime, parts }: MechanicalContext,
  manager: MechanicalManager,
): Promise<HardwareMirror> {
  const { hardware } = runtime;
  // Parts that the model lacks don't count as unknown. With two layers, for example, the maps at 0
  // and 1 need entries, while those at 2 and 3 may be empty.
  const isKnown =
    hardware?.lighting &&
    hardware.macroData &&
    hardware.config &&
    (hardware.knobLighting || !model.hasAccentLight()) &&
    (hardware.keyColors.size > 0 || !model.can("perKeyLighting")) &&
    hardware.keyMaps.every(({ size }, layer) => size > 0 || layer >= model.firmware().layers.count);
  if (isKnown) return hardware;
  const answers = await parts.readHardware(manager, await parts.readConfig(manager));
  // Reading takes a while, and the answers of a former keyboard must not be remembered as those of
  // the current one.
  if (runtime.manager !== manager) {
    throw new Error(DISCONNECTED);
  }
  return parts.rememberHardwareState(answers);
}

/**
 * Returns the first wanted entry that is absent or differs in one of its own fields. Held entries
 * that aren't wanted are ignored, so a profile with only some of the keys can still match.
 */
function firstMissing<Entry extends { readonly index: number }>(
  wanted: readonly Entry[],
  held: readonly Entry[],
): Entry | undefined {
  const found = byIndex(held);
  return wanted.find((entry) => {
    const other = found.get(entry.index);
    return !other || differingFields(Object.keys(entry), entry, other).length > 0;
  });
}

/**
 * Returns the layers to write. VIA boards have each layer for Windows and for macOS, and keys that were changed on the
 * one that the page shows get the same action on both.
 */
function wantedLayers(
  context: MechanicalContext,
  { keyMaps }: HardwareMirror,
  saved: SavedSettings,
): readonly (readonly MechanicalKeyEntry[] | null)[] {
  const { model, runtime, parts } = context;
  const [base, macBase, fn, macFn] = saved.keyMaps;
  if (!model.firmware().layers.paired) return saved.keyMaps;

  const keys = new Map(model.keys().map((key) => [key.index, key]));
  const pair = (
    layer: number,
    shown: readonly MechanicalKeyEntry[] | null | undefined,
    other: readonly MechanicalKeyEntry[] | null | undefined,
    standard: (index: number) => MechanicalKeyEntry | undefined,
  ) => {
    // Starts from the profile's own macOS layer, or else from what the keyboard has there. Only
    // shown keys that differ from their factory action replace entries, so an untouched key keeps
    // its macOS action. A key whose factory action is unknown isn't copied either.
    const paired = byIndex(other ?? keyMapEntries(context, keyMaps[layer + 1]?.values() ?? []));
    for (const entry of shown ?? []) {
      const usual = standard(entry.index);
      if (usual && !sameAction(usual, entry)) paired.set(entry.index, entry);
    }
    return [...paired.values()];
  };
  const factoryBase = (index: number) => {
    const key = keys.get(index);
    return key && parts.factoryEntry(key);
  };
  // The position is the layer number that `writeProfile` writes to: 0 and 2 are the shown layers,
  // 1 and 3 their macOS counterparts.
  return [
    base ?? null,
    pair(0, base, macBase, factoryBase),
    fn ?? null,
    pair(2, fn, macFn, (index) => runtime.factoryKeyMaps?.[2].get(index)),
  ];
}
