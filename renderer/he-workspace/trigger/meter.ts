/*
 * Shows one key's depth, set points and state on elements that the caller passes in, so the panel
 * and the tuner can share it.
 */
import { setText } from "../../core/texts";
import type { KeyState } from "./key-press";
import type { TriggerThresholds } from "./set-points";

/** Passes depth and set points to the style sheet, as percentages of the full travel. */
export function showMeter({ style }: HTMLElement, depth: number, points: TriggerThresholds): void {
  style.setProperty("--depth", `${(depth / points.max) * 100}%`);
  style.setProperty("--actuation", points.actuationPct);
  style.setProperty("--release", points.releasePct);
}

const NAMES: Readonly<Record<KeyState | "preview", string>> = {
  active: "Active",
  armed: "Armed",
  released: "Released",
  preview: "Preview",
};

export function showKeyState(label: HTMLElement, state: KeyState | "preview"): void {
  // The data attribute holds the state shown last, so repeated samples in the same state leave the
  // label untouched.
  if (label.dataset.state === state) return;
  label.dataset.state = state;
  setText(label, NAMES[state]);
}
