import type { StudioState } from "../../core/state";
import type { MappedKey } from "../../core/state/keys";
import { hidCodeOf } from "../../devices/he-keyboard/numbers";
import type { LayoutKey } from "../../registry/key-records";
import { getDisplayKey, type ShownKey } from "../keys/display";
import { getKeyLabel } from "../keys/labels";
import { isKeymapTargetKey, isRotaryKnobKey, isSelectionTargetKey } from "../keys/roles";

/** Everything that one key of the canvas shows. */
export interface KeyView {
  readonly title: string;
  /** True if the open section can change the key. */
  readonly enabled: boolean;
  readonly selected: boolean;
  readonly classes: string;
  /** Percentage of the full travel. */
  readonly press: number;
  readonly color: string;
  readonly content: KeyContent;
}

export interface KeyContent {
  readonly label: string;
  /** Trigger points in millimeters, or null if the key has no Rapid Trigger settings of its own. */
  readonly points: TriggerPoints | null;
  /** The game controller's control that the key plays. */
  readonly control: MappedKey | null;
  /** True if the key is remapped. A dot next to the legend shows it. */
  readonly remapped: boolean;
  /** The key's place in a pair of opposing keys. */
  readonly pair: { readonly place: 1 | 2; readonly edited: boolean } | null;
}

export interface TriggerPoints {
  readonly actuation: string;
  /** Empty if the keyboard chooses the value. */
  readonly rapid: string;
}

/** Facts about the key from other screens. Depths are in steps. */
export interface KeyFacts {
  readonly depth: number;
  readonly fullTravel: number;
  readonly isPressed: boolean;
  readonly points: TriggerPoints | null;
  /** Slot of the pair that is open in the editor. */
  readonly editedPair: number | null;
}

/** Width in pixels of the layout up to which long trigger points take two lines. */
const NARROW = 42;
const LONG_POINTS = 10;

export function pointsText({ actuation, rapid }: TriggerPoints): string {
  return rapid ? `${actuation} / ${rapid}` : actuation;
}

export function keyView(state: StudioState, key: LayoutKey, facts: KeyFacts): KeyView {
  const { index } = key;
  const shown = getDisplayKey(state, key);
  const label = getKeyLabel(shown);
  const control = shown.gamepadMode ? (shown as MappedKey) : null;
  const enabled = isSelectionTargetKey(state, key);
  const selected = enabled && state.selected.has(index);
  const { depth, points } = facts;
  const remapped = isKeymapTargetKey(state, key) && state.keyMaps[state.layer].has(index);
  const marks: Readonly<Record<string, boolean>> = {
    "is-knob": isRotaryKnobKey(key),
    "is-config-locked": !enabled,
    "is-compact-label": isTightFor(label, key.width),
    "is-selected": selected,
    "is-remapped": remapped,
    "has-gamepad": control !== null,
    "has-trigger": points !== null,
    "has-long-points": points !== null && key.width < NARROW && pointsText(points).length > LONG_POINTS,
    "is-calibrated": state.calibration.active && state.calibration.completedIndexes.has(index),
    "is-depth-active": depth > 0,
    "is-actuated": showsActuation(state, facts.isPressed),
  };
  return {
    title: `${shown.name || shown.code || "None"} (${index})`,
    enabled,
    selected,
    classes: ["keycap", ...Object.keys(marks).filter((name) => marks[name])].join(" "),
    press: (depth / facts.fullTravel) * 100,
    color: state.keyColors.get(index) ?? "",
    content: {
      label,
      points,
      control,
      remapped,
      pair: state.activeTab === "socd" ? pairOf(state, shown, facts.editedPair) : null,
    },
  };
}

/** Returns whether a pressed key is marked as actuated. Only the trigger section shows that. */
export function showsActuation({ activeTab }: Pick<StudioState, "activeTab">, isPressed: boolean): boolean {
  return activeTab === "trigger" && isPressed;
}

/** Returns whether the legend needs smaller letters to fit the cap. */
function isTightFor(label: string, width: number): boolean {
  return width <= 34 || (label.length >= 4 && width <= 42) || (label.length >= 5 && width <= 56);
}

/**
 * Returns the key's place in a pair of opposing keys. Pairs are stored by usage, so they depend on what a key types.
 */
function pairOf({ socdList }: StudioState, shown: ShownKey, edited: number | null): KeyContent["pair"] {
  const usage = Number(shown.code1 ?? 0) === 0 ? hidCodeOf(shown) : 0;
  if (!usage) return null;
  const slots = socdList.filter(({ keyCode1, keyCode2 }) => keyCode1 === usage || keyCode2 === usage);
  const rule = slots.find(({ index }) => index === edited) ?? slots[0];
  return rule ? { place: rule.keyCode1 === usage ? 1 : 2, edited: rule.index === edited } : null;
}
