import type { SocdRule } from "../../studio/core/state/he-settings";

export interface SocdEditorFacts {
  readonly enabled: boolean;
  /** As the keyboard has them. */
  readonly rules: readonly SocdRule[];
  readonly capacity: number;
  /** Of the editor; null when it is none that the keyboard has. */
  readonly slot: number | null;
  /** The person has begun a rule, or chosen a saved one. */
  readonly started: boolean;
  /** The rule as the controls have it; null while they make none. */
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
  const { enabled, rules, capacity, slot, started, draft, sameKey } = facts;
  const saved = rules.find(({ index }) => index === slot) ?? null;
  const isDirty = started && draft !== null && !socdRuleMatchesDraft(saved, draft);
  return {
    count: `${rules.length}/${capacity} slots`,
    eyebrow: saved ? "Editing rule" : "New rule",
    title: slot === null ? "Choose a slot" : `Slot #${slot}`,
    action: saved ? "Update rule" : "Save new rule",
    canSave: enabled && isDirty,
    canAdd: enabled && availableSocdIndex(rules, capacity) !== null,
    hint: sameKey ? "Key 1 and Key 2 must be different." : hint(slot, started, saved !== null, isDirty),
    tone: sameKey ? "error" : "idle",
  };
}

function hint(slot: number | null, started: boolean, isSaved: boolean, isDirty: boolean): string {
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

/** The lowest free slot. */
export function availableSocdIndex(rules: readonly SocdRule[], capacity: number): number | null {
  const used = new Set(rules.map(({ index }) => index));
  const free = Array.from({ length: capacity }, (_, slot) => slot).find((slot) => !used.has(slot));
  return free ?? null;
}
