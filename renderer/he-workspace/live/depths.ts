import type { Studio } from "../../studio/core/page";
import { isActuated } from "../canvas/key-view";
import { isFixedFnIndex } from "../keys/roles";
import { showDepthBar } from "../side-panel/depth-bars";
import { createPhysicalFn } from "./physical-fn";

/** A key that isn't heard of for so long comes up by itself, by so much a frame. */
const STALE_MS = 380;
const LIVE_DEPTH_DECAY_MM = 0.2;

/** Takes a key's depth in steps, as the keyboard streams it. What has changed is shown once a frame. */
export type TakeLiveDepth = (index: number, depth: number) => void;

export interface LiveDepths {
  takeLiveDepth: TakeLiveDepth;
  /** In steps, from 0 to the full travel. */
  depthForKey(index: number): number;
  clearLiveDepths(): void;
}

export function createLiveDepths(studio: Studio): LiveDepths {
  const { state, dom, page } = studio;
  const { liveDepths, liveDepthTimes } = state;
  const setPhysicalFnPressed = createPhysicalFn(studio);
  const sampled = new Set<number>();
  let isWatching = false;

  const depthForKey = (index: number) => liveDepths.get(index) ?? 0;

  function showFrame(now: number): void {
    isWatching = false;
    // What was shown last stays until it is cleared.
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
    // A key at rest needs no watching.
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
    cap?.classList.toggle("is-actuated", isActuated(state, depth, page.trigger.triggerThresholds(index)));
    showDepthBar(studio, index);
    if (isFixedFnIndex(state, index)) setPhysicalFnPressed(depth >= Number(dom.triggerTravel.value));
  }

  return {
    depthForKey,

    takeLiveDepth(index, depth) {
      liveDepthTimes.set(index, performance.now());
      setDepth(index, depth);
      sampled.add(index);
      watch();
    },

    clearLiveDepths() {
      const nothingShown = liveDepths.size === 0;
      liveDepths.clear();
      liveDepthTimes.clear();
      sampled.clear();
      state.riloViewer?.clearDepths();
      setPhysicalFnPressed(false);
      if (!nothingShown) page.heWorkspace.renderKeyboard();
    },
  };
}
