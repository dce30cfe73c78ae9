import type { Studio } from "../../core/page";
import { showsActuation } from "../canvas/key-view";
import { isFixedFnIndex } from "../keys/roles";
import { showDepthBar } from "../side-panel/depth-bars";
import { type KeyPress, type KeyState, keyPressAfter, keyStateAt } from "../trigger/key-press";
import { createPhysicalFn } from "./physical-fn";

/** Time without a sample after which a pressed key rises on screen, and the distance that it rises in a frame. */
const STALE_MS = 380;
const LIVE_DEPTH_DECAY_MM = 0.2;

/** Takes a key's depth in steps from the keyboard's stream. Changes are drawn once a frame. */
export type TakeLiveDepth = (index: number, depth: number) => void;

export interface LiveDepths {
  takeLiveDepth: TakeLiveDepth;
  /** Returns a depth in steps, from 0 to the full travel. */
  depthForKey(index: number): number;
  /** Returns whether the key is actuated, from its samples and the settings stored on the keyboard. */
  keyState(index: number): KeyState;
  clearLiveDepths(): void;
}

export function createLiveDepths(studio: Studio): LiveDepths {
  const { state, dom, page } = studio;
  const { liveDepths, liveDepthTimes } = state;
  const setPhysicalFnPressed = createPhysicalFn(studio);
  const sampled = new Set<number>();
  /** The last press of each key, from samples only. A key that the page has released may still be held. */
  const presses = new Map<number, KeyPress>();
  let isWatching = false;

  const depthForKey = (index: number) => liveDepths.get(index) ?? 0;
  const keyState = (index: number) =>
    keyStateAt(presses.get(index), depthForKey(index), page.trigger.storedTriggerSettings(index));

  function showFrame(now: number): void {
    isWatching = false;
    // The last picture stays until it is cleared.
    if (!state.connected) return;
    for (const index of sampled) page.typingTest?.updatePressureFromDepth(index, depthForKey(index));
    const moved = new Set([...sampled, ...releaseStaleKeys(now)]);
    sampled.clear();
    for (const index of moved) showKey(index);
    if (moved.size > 0) page.trigger.showTriggerDepth();
    if (liveDepthTimes.size > 0) watch();
  }

  function watch(): void {
    if (!isWatching) requestAnimationFrame(showFrame);
    isWatching = true;
  }

  function releaseStaleKeys(now: number): number[] {
    const fall = Math.max(1, page.trigger.triggerRaw(LIVE_DEPTH_DECAY_MM));
    const stale = [...liveDepthTimes].filter(([, time]) => now - time > STALE_MS).map(([index]) => index);
    for (const index of stale) setDepth(index, depthForKey(index) - fall);
    return stale;
  }

  function setDepth(index: number, depth: number): void {
    liveDepths.set(index, Math.min(depth, page.trigger.getTravelMax()));
    if (depth > 0) return;
    // A key at rest needs no more frames.
    liveDepths.delete(index);
    liveDepthTimes.delete(index);
  }

  function showKey(index: number): void {
    const depth = depthForKey(index);
    const max = page.trigger.getTravelMax();
    state.riloViewer?.setKeyDepth(index, depth, max);
    const cap = state.keyButtonCache.get(index);
    cap?.style.setProperty("--press", `${(depth / max) * 100}%`);
    cap?.classList.toggle("is-depth-active", depth > 0);
    cap?.classList.toggle("is-actuated", showsActuation(state, keyState(index) === "active"));
    showDepthBar(studio, index);
    if (isFixedFnIndex(state, index)) setPhysicalFnPressed(depth >= Number(dom.triggerTravel.value));
  }

  return {
    depthForKey,
    keyState,

    takeLiveDepth(index, depth) {
      liveDepthTimes.set(index, performance.now());
      setDepth(index, depth);
      presses.set(index, keyPressAfter(presses.get(index), depth, page.trigger.storedTriggerSettings(index)));
      sampled.add(index);
      watch();
    },

    clearLiveDepths() {
      const nothingShown = liveDepths.size === 0;
      liveDepths.clear();
      liveDepthTimes.clear();
      sampled.clear();
      presses.clear();
      state.riloViewer?.clearDepths();
      setPhysicalFnPressed(false);
      if (!nothingShown) page.heWorkspace.renderKeyboard();
    },
  };
}
