/*
 * Draws the slot tabs, the list of steps and the summary of the macro editor, and handles changed
 * delays and removed steps. The events in `runtime.macros` are the source of it all: a render
 * derives the steps from them, and a row changes them in place and queues a save.
 * `renderMacroEditor` has to run after events are added or removed, because the rows remember the
 * positions of their events. A changed delay moves nothing, so it needs no render.
 */
import { setText } from "../../core/texts";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { lineIcon } from "../../ui/line-icon";
import { span } from "../../ui/span";
import type { MechanicalContext } from "./context";
import { macroDelay } from "./macro-memory";
import {
  type MacroStep,
  macroActionForStep,
  macroKeyName,
  macroKeysStillHeld,
  macroSteps,
  PRESS,
} from "./macro-steps";

export interface MacroTimeline {
  renderMacroEditor(): void;
  /** Returns a slot's name. Without `slot`, it is the one on screen. */
  macroSlotLabel(slot?: number): string;
  /** Returns false while the macro memory of a connected keyboard is unknown. */
  canEditMacros(): boolean;
}

const REMOVE = "M18 6 6 18M6 6l12 12";
/**
 * Limits the field only. A typed number can still exceed it, so `setDelay` stores what
 * `macroDelay` returns.
 */
const LONGEST_DELAY = 65_535;

export function createMacroTimeline(context: MechanicalContext): MacroTimeline {
  const { dom, runtime, parts } = context;
  const {
    mechanicalMacroSlots: tabs,
    mechanicalMacroTimeline: timeline,
    mechanicalMacroSummary: summary,
  } = dom;
  const settleTabs = followArrows(tabs);
  // Slot and steps, without delays, that the rows on screen were built from, as JSON.
  let drawnSteps = "";

  const macroSlotLabel = (slot = runtime.macroSlot) => `M${slot + parts.macroMemory().firstNumber}`;
  const canEditMacros = () => !runtime.manager || runtime.hardware !== null;
  // Returns the live array of a slot, so that `setDelay` and `remove` can change the macro in
  // place.
  const shownEvents = () => runtime.macros[runtime.macroSlot] ?? [];

  function renderMacroSlots(): void {
    const { macros, macroSlot } = runtime;
    // Tabs are built anew only if their number changes, so a clicked tab keeps the focus. Their
    // listeners know just the slot number and don't go stale.
    if (tabs.childElementCount !== macros.length) {
      tabs.replaceChildren(...macros.map((_, slot) => slotTab(slot)));
    }
    for (const [slot, tab] of [...tabs.querySelectorAll("button")].entries()) {
      setText(tab, macroSlotLabel(slot));
      tab.classList.toggle("is-active", slot === macroSlot);
      tab.classList.toggle("has-steps", (macros[slot]?.length ?? 0) > 0);
      tab.ariaSelected = String(slot === macroSlot);
    }
    settleTabs();
  }

  function slotTab(slot: number): HTMLButtonElement {
    const tab = document.createElement("button");
    tab.type = "button";
    tab.role = "tab";
    tab.addEventListener("click", () => {
      runtime.macroSlot = slot;
      renderMacroEditor();
    });
    return tab;
  }

  function showSummary(steps: number): void {
    const count = steps === 0 ? "Empty" : steps === 1 ? "1 step" : `${steps} steps`;
    const held = macroKeysStillHeld(shownEvents()).map(macroKeyName).join(", ");
    const warning = held ? ` · ${held} still held: add Let go` : "";
    setText(summary, `${macroSlotLabel()} · ${count}${warning}`);
    summary.classList.toggle("is-warning", held !== "");
  }

  // The delay of a step is that of its last event: for a tap that starts at 4, this changes event
  // 5, its release.
  function setDelay({ start, count }: MacroStep, typed: string): void {
    const last = shownEvents()[start + count - 1];
    // The user has emptied the field to type a new number.
    if (!last || typed === "") return;
    // `macroDelay` may return another number than the typed one. The field isn't corrected here,
    // which would disturb typing, but by `showDelays` on blur.
    last.delay = macroDelay(parts.macroMemory(), typed);
    parts.queueMacroSave();
  }

  function remove({ start, count }: MacroStep, row: number): void {
    // Taking out a step can join its neighbors: if the tap of B goes from hold A, tap B, let go A,
    // the rest is a single tap of A. Three rows then shrink to one, and `row` lies past the end.
    shownEvents().splice(start, count);
    renderMacroEditor();
    parts.queueMacroSave(0);
    // The render has dropped the clicked button. The focus goes to the row that moved up, else to
    // the last one, and to `mechanicalMacroDelay` if no step is left.
    const next = timeline.children[row] ?? timeline.lastElementChild;
    (next?.querySelector("button") ?? dom.mechanicalMacroDelay).focus();
  }

  function stepRow(step: MacroStep, row: number): HTMLElement {
    const key = macroKeyName(step);
    const name = document.createElement("strong");
    name.textContent = key;
    const kind = document.createElement("small");
    kind.textContent = stepKind(step);
    const words = document.createElement("div");
    words.append(name, kind);

    const delay = document.createElement("input");
    delay.type = "number";
    delay.min = "0";
    delay.max = String(LONGEST_DELAY);
    delay.ariaLabel = `Delay after ${key}`;
    delay.addEventListener("input", () => setDelay(step, delay.value));
    delay.addEventListener("blur", showDelays);
    const field = document.createElement("label");
    field.className = "unit-input";
    field.append(delay, span("", "ms"));

    const button = document.createElement("button");
    button.type = "button";
    button.className = "icon-button";
    button.ariaLabel = `Remove ${key}`;
    button.append(lineIcon(REMOVE));
    button.addEventListener("click", () => remove(step, row));

    const item = document.createElement("li");
    item.append(span("", String(row + 1).padStart(2, "0")), words, field, button);
    return item;
  }

  /** Shows the stored delays, except in the field that the user is typing in. */
  function showDelays(): void {
    const steps = macroSteps(shownEvents());
    for (const [row, input] of [...timeline.querySelectorAll("input")].entries()) {
      const delay = String(steps[row]?.delay ?? "");
      if (input !== document.activeElement && input.value !== delay) input.value = delay;
    }
  }

  function renderMacroEditor(): void {
    renderMacroSlots();
    const steps = macroSteps(shownEvents());
    showSummary(steps.length);
    // If only delays change, keep the rows, and with them focus and scroll position.
    const wanted = JSON.stringify([runtime.macroSlot, ...steps.map(({ delay: _, ...step }) => step)]);
    if (wanted !== drawnSteps)
      timeline.replaceChildren(...(steps.length > 0 ? steps.map(stepRow) : [noSteps()]));
    drawnSteps = wanted;
    // New rows come with blank delay fields, so this must follow the replacement of the rows.
    showDelays();
    dom.mechanicalAddMacroAction.disabled = !canEditMacros();
    dom.mechanicalClearMacro.disabled = !canEditMacros() || steps.length === 0;
  }

  return { renderMacroEditor, macroSlotLabel, canEditMacros };
}

/**
 * `rawAction` is set for single events only. A tap shows the group of its action, or its raw type
 * if the table doesn't have the key.
 */
function stepKind(step: MacroStep): string {
  if (step.rawAction !== undefined) return step.rawAction === PRESS ? "Hold down" : "Let go";
  return macroActionForStep(step)?.group ?? `Raw type ${step.type}`;
}

function noSteps(): HTMLElement {
  const title = document.createElement("strong");
  title.textContent = "No steps yet";
  const advice = document.createElement("small");
  advice.textContent = "Choose a key below to start the sequence.";
  const item = document.createElement("li");
  item.className = "is-empty";
  item.append(title, advice);
  return item;
}
