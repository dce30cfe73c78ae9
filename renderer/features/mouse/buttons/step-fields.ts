/*
 * Describes as plain data which inputs a step of a shortcut or macro has, with their ranges and
 * starting values, and how many steps a model allows. The step list picks the control from the
 * keys a field carries: `max` makes a number input, the name "status" a press or release choice,
 * and `named` a list of keys. A field's name is also the property of the step that its input is
 * read back into, so the two must stay equal.
 */
import type { MouseSpec } from "../../../devices/mouse/mouse-spec";

export type StepsKind = "shortcut" | "macro";

interface NumberField {
  readonly name: "type" | "value" | "delay";
  readonly caption: string;
  readonly min?: number;
  readonly max: number;
  readonly step?: number;
  /** The value for a new step. */
  readonly first: number;
}

export type StepField =
  | NumberField
  | { readonly name: "status"; readonly caption: string }
  /** A key chosen by its name, which needs no type. */
  | { readonly name: "value"; readonly caption: string; readonly named: true; readonly first: number };

/** The fields of a step in a model's shortcuts and macros. */
export type StepFields = Readonly<Record<StepsKind, readonly StepField[]>>;

const STATUS: StepField = { name: "status", caption: "Event" };
const KEY_A = 4;

export const GARROW_STEPS: StepFields = Object.freeze({
  shortcut: [
    { name: "type", caption: "HID type", max: 15, first: 1 },
    { name: "value", caption: "HID value", max: 65535, first: KEY_A },
  ],
  macro: [
    STATUS,
    { name: "type", caption: "HID type", max: 15, first: 1 },
    { name: "value", caption: "HID value", max: 65535, first: KEY_A },
    { name: "delay", caption: "Delay", max: 65535, first: 20 },
  ],
});

export const TORMAK_V2_STEPS: StepFields = Object.freeze({
  shortcut: [
    { name: "type", caption: "Modifier", max: 255, first: 0 },
    { name: "value", caption: "HID value", max: 255, first: KEY_A },
  ],
  macro: [
    STATUS,
    { name: "type", caption: "HID type", max: 6, first: 5 },
    { name: "value", caption: "HID value", max: 255, first: KEY_A },
    { name: "delay", caption: "Delay", max: 4095, first: 20 },
  ],
});

/** The Selka's steps. Its shortcuts have a separate editor. */
export const SELKA_STEPS: StepFields = Object.freeze({
  shortcut: [],
  macro: [
    STATUS,
    { name: "value", caption: "Key", named: true, first: KEY_A },
    { name: "delay", caption: "Delay ms", min: 10, max: 50_000, step: 10, first: 30 },
  ],
});

/**
 * Takes the first limit that the spec sets, and `??` lets a limit of 0 count as set. With no limit
 * in the spec, a macro may have 70 steps and a shortcut 5.
 */
export function mostSteps(spec: MouseSpec, kind: StepsKind): number {
  return kind === "macro"
    ? (spec.macroEventLimit ?? spec.macroContextLimit ?? 70)
    : (spec.shortcutContextLimit ?? 5);
}
