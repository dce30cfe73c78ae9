import type { SocdRule } from "../../core/state/he-settings";

export interface SocdEditorFacts {
  readonly enabled: boolean;
  /** The rules that the keyboard holds. */
  readonly rules: readonly SocdRule[];
  readonly capacity: number;
  /** The editor's slot, or null if the keyboard has no such slot. */
  readonly slot: number | null;
  /** The user has begun a rule or chosen a saved one. */
  readonly started: boolean;
  /** The rule in the controls, or null if it isn't complete. */
  readonly draft: SocdRule | null;
  readonly sameKey: boolean;
}

export interface SocdEditorView {
  readonly count: string;
  readonly eyebrow: string;
  readonly title: string;
  readonly action: string;
  readonly canSave: boolean;
  readonly canAdd: boolean;
  readonly hint: string;
  readonly tone: "idle" | "error";
}

export function socdEditorView(facts: SocdEditorFacts): SocdEditorView {
  const { enabled, rules, capacity, slot, draft, sameKey } = facts;
  // Without any rule there is no saved one to choose, so the editor is open for the first.
  const started = facts.started || (enabled && rules.length === 0);
  const saved = rules.find(({ index }) => index === slot) ?? null;
  const isDirty = started && draft !== null && !socdRuleMatchesDraft(saved, draft);
  return {
    count: `${rules.length}/${capacity} slots`,
    eyebrow: saved ? "Editing rule" : "New rule",
    title: slot === null ? "Choose a slot" : `Slot #${slot}`,
    action: saved ? "Update rule" : "Save new rule",
    canSave: enabled && isDirty,
    canAdd: enabled && availableSocdIndex(rules, capacity) !== null,
    hint: hint(facts, started, saved !== null, isDirty),
    tone: enabled && sameKey ? "error" : "idle",
  };
}

function hint(
  { enabled, sameKey, slot }: SocdEditorFacts,
  started: boolean,
  isSaved: boolean,
  isDirty: boolean,
): string {
  if (!enabled) return "Turn on SOCD to add a rule.";
  if (sameKey) return "Key 1 and Key 2 must be different.";
  if (!started) return "Choose New rule or select a saved slot to begin.";
  if (!isSaved) return `This rule will use the next free slot, #${slot}.`;
  return isDirty ? `Unsaved changes to slot #${slot}.` : "";
}

export function socdRuleMatchesDraft(rule: SocdRule | null | undefined, draft: SocdRule | null): boolean {
  if (!rule || !draft) return false;
  return (["index", "keyCode1", "keyCode2", "model"] as const).every(
    (part) => Number(rule[part]) === Number(draft[part]),
  );
}

type Pair = readonly [keyCode1: number, keyCode2: number];

/** Returns the rule for two keys, whichever of them comes first. */
export function socdRuleForPair(rules: readonly SocdRule[], [first, second]: Pair): SocdRule | null {
  const isSame = ({ keyCode1, keyCode2 }: SocdRule) =>
    (keyCode1 === first && keyCode2 === second) || (keyCode1 === second && keyCode2 === first);
  return rules.find(isSame) ?? null;
}

/** Returns the slot for a ready-made rule, or null if all are in use. It never replaces a rule for other keys. */
export function slotForPair(
  rules: readonly SocdRule[],
  capacity: number,
  pair: Pair,
  usual: number,
): number | null {
  const own = socdRuleForPair(rules, pair);
  if (own) return own.index;
  const isFree = usual < capacity && rules.every(({ index }) => index !== usual);
  return isFree ? usual : availableSocdIndex(rules, capacity);
}

/** Returns the lowest free slot, or null if all are in use. */
export function availableSocdIndex(rules: readonly SocdRule[], capacity: number): number | null {
  const used = new Set(rules.map(({ index }) => index));
  const free = Array.from({ length: capacity }, (_, slot) => slot).find((slot) => !used.has(slot));
  return free ?? null;
}
