import type { MacroEvent } from "../../devices/mechanical-manager";
import { MACRO_ACTIONS, type MacroAction } from "./action-tables";

export const PRESS = 1;
export const RELEASE = 2;

/** One row of the editor: a key that is pressed and released at once, or only one of the two. */
export interface MacroStep {
  /** Position of its first event in the slot. */
  readonly start: number;
  readonly count: 1 | 2;
  readonly type: number;
  readonly code: number;
  /** Delay after its last event. */
  readonly delay: number;
  /** Action of a single event. */
  readonly rawAction?: number;
}

export function macroSteps(events: readonly MacroEvent[]): MacroStep[] {
  const steps: MacroStep[] = [];
  for (let start = 0; start < events.length; start += steps.at(-1)?.count ?? 1) {
    const event = events[start] as MacroEvent;
    const next = events[start + 1];
    const { type, code } = event;
    const isTap = event.action === PRESS && next?.action === RELEASE && sameKey(next, event);
    steps.push(
      isTap
        ? { start, count: 2, type, code, delay: next.delay }
        : { start, count: 1, type, code, delay: event.delay, rawAction: event.action },
    );
  }
  return steps;
}

/** Returns the keys that are still held when the macro ends, in the order of their last press. */
export function macroKeysStillHeld(events: readonly MacroEvent[]): MacroEvent[] {
  let held: MacroEvent[] = [];
  for (const event of events) {
    held = held.filter((other) => !sameKey(other, event));
    if (event.action === PRESS) held.push(event);
  }
  return held;
}

export function macroActionForStep({
  type,
  code,
}: Pick<MacroEvent, "type" | "code">): MacroAction | undefined {
  return MACRO_ACTIONS.find((action) => action.type === type && action.code === code);
}

export function macroKeyName(step: Pick<MacroEvent, "type" | "code">): string {
  return macroActionForStep(step)?.name ?? `Code ${step.code}`;
}

function sameKey(one: MacroEvent, other: MacroEvent): boolean {
  return one.type === other.type && one.code === other.code;
}
