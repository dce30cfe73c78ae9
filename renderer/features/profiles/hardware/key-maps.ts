import type { KeyMapUpdate } from "../../../core/state/keys";
import { errorMessage } from "../../../core/texts";
import {
  gamepadModeForMapping,
  gamepadTargetForMapping,
  type KeyAction,
  normalizeGamepadMode,
} from "../../../devices/he-keyboard/controller-modes";
import type { KeyLayer } from "../../../devices/he-keyboard/sdk-types";
import { pause } from "../../../devices/hid/pause";
import { belongsToKeyboard } from "../../../he-workspace/advanced/bindings";
import { gamepadMappingMismatches, normalizedKeyMapEntries } from "../../../he-workspace/keymap/mapped-keys";
import { factoryKeyForLayer, hasFixedFnLayer } from "../../../he-workspace/keys/display";
import { layoutTargetKeys } from "../../../he-workspace/keys/roles";
import type { LayoutKey } from "../../../registry/key-records";
import type { ProfileContext } from "../context";
import type { SavedHeProfile } from "../he-profile";
import { ATTEMPTS } from "./write-verified";

type Actions = ReadonlyMap<number, KeyAction>;

/**
 * Writes the profile's actions to the keys. In a controller mode, controls replace the actions of the keys
 * that play them. Returns false if the profile has no key maps, and "unchanged" if the keys already had these
 * actions.
 */
export async function writeKeyMaps(
  context: ProfileContext,
  data: SavedHeProfile,
): Promise<boolean | "unchanged"> {
  const saved = (data.keyMaps ?? {}) as Readonly<Partial<Record<KeyLayer, unknown>>>;
  let changed = false;
  for (const layer of ["default", "fn"] as const) {
    changed = (await writeLayer(context, data, layer, saved[layer])) || changed;
  }
  return Boolean(saved.default ?? saved.fn) && (changed || "unchanged");
}

/** Returns true if keys had to be changed. */
async function writeLayer(
  context: ProfileContext,
  { version = 1 }: SavedHeProfile,
  layer: KeyLayer,
  saved: unknown,
): Promise<boolean> {
  const { state, page } = context;
  const device = state.manager?.hidDevice;
  const isOpen = () => page.core.hasDevice() && state.manager?.hidDevice === device;
  const includeFixedFn = layer === "default" && hasFixedFnLayer(state.layoutName);
  const actions = normalizedKeyMapEntries(state, saved, layer).map;
  // Older profiles contain only some of the keys.
  const isComplete = Boolean(saved) && version >= 2;
  const wasRead = page.readIn.readSettings().groups.has(layer === "fn" ? "fnKeyMap" : "keyMap");

  /** Returns the action for a key, or null to leave it as it is. */
  function wanted(key: LayoutKey, now: KeyAction, control: KeyAction): KeyMapUpdate["mapping"] | null {
    const action = actions.get(key.index);
    if (belongsToKeyboard(now)) return null;
    if (control) return control as KeyMapUpdate["mapping"];
    const covered = gamepadTargetForMapping(now) && page.keymap.coveredAction(key.index, layer);
    if (covered) return covered;
    // The keyboard has lost a macro, a combo or an advanced key that the user has just given to this key.
    const shown = wasRead ? state.keyMaps[layer].get(key.index) : null;
    if (shown && belongsToKeyboard(shown)) return shown;
    if (action && !belongsToKeyboard(action) && !gamepadTargetForMapping(action)) return action;
    // A control that its mode doesn't have is left over from another mode.
    return isComplete || gamepadTargetForMapping(now) ? factoryKeyForLayer(state, key, layer) : null;
  }

  let failure = "";
  for (const milliseconds of ATTEMPTS) {
    await pause(milliseconds);
    if (!isOpen()) break;
    const read = await page.keymap.readFirmwareKeyMap(layer, { includeFixedFn }).catch((error) => {
      failure = errorMessage(error);
      return null;
    });
    if (!read) continue;
    const controls = controlsOver(context, read.recKeys, layer);
    const updates = layoutTargetKeys(state).flatMap((key) => {
      const mapping = wanted(key, read.recKeys.get(key.index), controls.get(key.index));
      return mapping ? [{ index: key.index, mapping }] : [];
    });
    const changes = gamepadMappingMismatches(state, read.recKeys, updates, layer);
    if (changes.length === 0) {
      page.keymap.ingestKeyMap(read, layer);
      return false;
    }
    if (!isOpen()) break;
    if (await page.keymap.writeKeyMappingsVerified("Profile key mappings", changes, layer)) {
      const written = changes.map(({ index, mapping }) => [index, mapping] as const);
      // The other keys show the actions that belong to the keyboard.
      page.keymap.ingestKeyMap(new Map<number, KeyAction>([...read.recKeys, ...written]), layer);
      return true;
    }
    failure = `${layer === "fn" ? "Fn" : "Base"} key mappings did not pass firmware read-back.`;
  }
  if (!isOpen()) {
    throw new Error("Keyboard disconnected while synchronizing key mappings.");
  }
  throw new Error(failure);
}

/**
 * Returns the controls of the keyboard's current controller mode. Presets are for the Main layer. Without a
 * preset, keys keep their current controls.
 */
function controlsOver({ state, page }: ProfileContext, held: Actions, layer: KeyLayer): Actions {
  const mode = normalizeGamepadMode(page.gamepad?.gamepadModeFromDevice() || state.gamepadMode);
  if (!page.gamepad || mode === "disabled") return new Map();
  const played = [...held].filter(([, action]) => gamepadModeForMapping(action) === mode);
  const hasPreset = state.gamepadPresets[mode].size > 0 || played.length === 0;
  if (layer === "fn" || !hasPreset) return new Map(played);
  const preset = page.gamepad.gamepadPresetUpdates(mode);
  return new Map(
    preset
      .filter(({ mapping }) => gamepadTargetForMapping(mapping as KeyAction))
      .map(({ index, mapping }) => [index, mapping as KeyAction]),
  );
}
