/*
 * Keeps the short list of light events, each a place with a start time, that ripple-like effects
 * are drawn from. Key presses add events through `registerKeyPress`, and `updateLightEvents` drops
 * the expired ones and may add a ripple of its own. Both work in seconds of the lighting clock,
 * which starts at `rgbStartedAt`, and keep their results in `rgbEvents` and `recentPressTimes` on
 * the viewer.
 */
import {
  rSeriesLightingEffect,
  rSeriesLightingPreviewEvents,
} from "../devices/mechanical-keyboard/r-series-lighting";
import { clamp, seededNoise } from "./curves";
import { effectRate, isReactiveMode, modelKeyOf, rSeriesPace } from "./effects/current";
import { pressDuration } from "./effects/press-duration";
import type { LightEvent, LitPlace, ViewerState } from "./viewer-state";

const MOST_EVENTS = 24;
/** Seconds for which a press counts towards the typing speed */
const RECENT = 1.6;
const AUTO_RIPPLE_MODE = 14;

/** Converts the page's time to seconds of the lighting clock. */
export function lightingTime({ rgbStartedAt }: ViewerState, now: number): number {
  return (now - rgbStartedAt) / 1000;
}

export function registerKeyPress(viewer: ViewerState, record: LitPlace, now = performance.now()): void {
  const time = lightingTime(viewer, now);
  const { mode } = viewer.lightingState;
  viewer.recentPressTimes.push(time);
  forgetOldPresses(viewer, time);
  // The press time is stored before this check, so typing speed is also measured in modes that
  // don't react to keys.
  if (!isReactiveMode(viewer, mode)) return;
  const { label } = rSeriesLightingEffect(modelKeyOf(viewer), mode);
  // In this effect a new press replaces the earlier ripples of the same mode instead of joining
  // them.
  if (isRSeries(viewer) && label === "Ripple on") {
    viewer.rgbEvents = viewer.rgbEvents.filter((event) => event.mode !== mode);
  }
  addEvent(viewer, record, time);
}

function addEvent(viewer: ViewerState, { index, logicalX, logicalY }: LitPlace, time: number): void {
  const event: LightEvent = {
    index,
    x: logicalX,
    y: logicalY,
    startedAt: time,
    mode: viewer.lightingState.mode,
    seed: seededNoise(3.17 * index + 11.3 * time),
  };
  // New events go to the end, so a 25th event pushes out the oldest one.
  viewer.rgbEvents = [...viewer.rgbEvents, event].slice(-MOST_EVENTS);
}

/** Removes events that are no longer visible, and adds key presses if the effect makes its own. */
export function updateLightEvents(viewer: ViewerState, time: number): void {
  forgetOldPresses(viewer, time);
  const { mode } = viewer.lightingState;
  if (isRSeries(viewer)) {
    // A frame may have an earlier time than the press that requested it.
    const latest = Math.max(time, viewer.rgbEvents.at(-1)?.startedAt ?? 0);
    const pace = rSeriesPace(viewer);
    const events = rSeriesLightingPreviewEvents(modelKeyOf(viewer), mode, viewer.rgbEvents, latest, pace);
    viewer.rgbEvents = events as LightEvent[];
    return;
  }
  const duration = pressDuration(mode, effectRate(viewer));
  viewer.rgbEvents = viewer.rgbEvents.filter(
    (event) => event.mode === mode && time - event.startedAt <= duration,
  );
  if (!viewer.modelConfig?.rgb?.effectProfile && mode === AUTO_RIPPLE_MODE) addAutoRipple(viewer, time);
}

function addAutoRipple(viewer: ViewerState, time: number): void {
  // A rate of 1 gives a ripple every 0.78 seconds. A rate of 3 would give 0.24, which is raised to
  // 0.34.
  const interval = clamp(1.05 - 0.27 * effectRate(viewer), 0.34, 1);
  // Zero means that there was no ripple since the last reset, so the first one starts without
  // waiting.
  if (viewer.lastAutoRippleAt && time - viewer.lastAutoRippleAt < interval) return;
  const records = [...viewer.keyRecords.values()];
  const chosen = Math.floor(seededNoise(9.47 * time + 17.9 * viewer.rgbEvents.length) * records.length);
  const record = records[chosen] ?? records[0];
  // Without keys the time isn't stored, so the next update tries again.
  if (!record) return;
  addEvent(viewer, record, time);
  viewer.lastAutoRippleAt = time;
}

export function resetLightEvents(viewer: ViewerState): void {
  viewer.rgbEvents = [];
  viewer.recentPressTimes = [];
  viewer.lastAutoRippleAt = 0;
}

function forgetOldPresses(viewer: ViewerState, time: number): void {
  viewer.recentPressTimes = viewer.recentPressTimes.filter((pressedAt) => time - pressedAt <= RECENT);
}

function isRSeries({ modelConfig }: ViewerState): boolean {
  return modelConfig?.rgb?.effectProfile === "r-series";
}
