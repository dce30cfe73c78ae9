/*
 * Polls the keyboard for its keys' current colors and hands each frame to the page through
 * `runtime.liveKeyColors`. Every call of `scheduleLivePreview` replaces the waiting timer and
 * raises `generation`, which makes older loops stop. A loop also ends when the page is hidden, so
 * whoever makes it visible again has to schedule anew.
 */
import { errorMessage } from "../../core/texts";
import { OV75_PRO_V2_LAYOUT } from "../../registry";
import type { MechanicalContext } from "./context";
import { byIndex } from "./runtime";

/** Shows the colors that the keyboard reports while one of its effects is running. */
export interface LivePreview {
  usesLiveKeyColors(): boolean;
  /** Starts to read the colors, and continues while they are visible. */
  scheduleLivePreview(delay?: number): void;
  stopLivePreview(): void;
}

const INTERVAL_MS = 200;
const QUICK_INTERVAL_MS = 100;

export function createLivePreview(context: MechanicalContext): LivePreview {
  const { state, model, runtime, parts, ports } = context;
  let generation = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Clearing the timer can't stop a read that has begun, so this flag prevents a second one beside
  // it.
  let reading = false;

  /** Returns whether the page shows the reported colors. In the per-key effect it shows the keys' own ones. */
  function usesLiveKeyColors(): boolean {
    const { mode } = runtime.lighting;
    return runtime.livePreview && mode !== 0 && mode !== model.perKeyMode();
  }

  function scheduleLivePreview(delay = 0): void {
    clearTimeout(timer);
    // Raised before the checks below, so that a frame still on its way is dropped even if no new
    // loop starts.
    generation += 1;
    const { manager, lighting } = runtime;
    const hidden =
      runtime.backgrounded || document.hidden || !ports.isPageOpen() || state.activeTab !== "lighting";
    if (hidden || !usesLiveKeyColors() || !manager?.readLiveKeyColors) return;

    const began = generation;
    const modelKey = model.key();
    const isCurrent = () =>
      generation === began &&
      runtime.manager === manager &&
      model.key() === modelKey &&
      runtime.lighting.mode === lighting.mode &&
      state.activeTab === "lighting";
    const interval = modelKey === OV75_PRO_V2_LAYOUT ? QUICK_INTERVAL_MS : INTERVAL_MS;

    timer = setTimeout(async () => {
      // An older read is still running, so this one tries again later.
      if (reading) return scheduleLivePreview(interval);
      reading = true;
      try {
        const frame = await manager.readLiveKeyColors?.();
        // Leaves the whole callback after `finally`, so a missing or outdated frame also ends this
        // loop.
        if (!frame || !isCurrent()) return;
        runtime.liveKeyColors = byIndex(frame);
        showFrame();
      } catch (error) {
        if (isCurrent()) giveUp(error);
      } finally {
        reading = false;
      }
      if (isCurrent()) scheduleLivePreview(interval);
    }, delay);
  }

  function showFrame(): void {
    parts.notifyLightingChange();
    parts.renderKeyColors();
  }

  function stopLivePreview(): void {
    clearTimeout(timer);
    generation += 1;
    // With an empty map, `lightingPreview` returns to the keys' own colors.
    runtime.liveKeyColors = new Map();
    showFrame();
  }

  /** Stops until the keyboard is connected again. */
  function giveUp(error: unknown): void {
    // Cleared first, because the redraw in `stopLivePreview` depends on it.
    runtime.livePreview = false;
    stopLivePreview();
    ports.log("Live RGB Preview stopped", errorMessage(error));
  }

  document.addEventListener("visibilitychange", () => scheduleLivePreview());

  return { usesLiveKeyColors, scheduleLivePreview, stopLivePreview };
}
