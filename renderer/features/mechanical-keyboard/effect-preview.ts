/*
 * Computes the colors of lighting effects over time and paints them on the keycaps of the 2D view.
 * A sync paints one frame at once and requests more for as long as painting reports that the
 * effect continues. A key press is stored with its time and position and starts a sync, so that it
 * shows even if the loop had ended. Frames and presses share one clock, counted in seconds from
 * `startedAt`.
 */
import type { MechanicalController } from "../../core/controllers";
import {
  rSeriesLightingPreviewAnimated,
  rSeriesLightingPreviewColor,
  rSeriesLightingPreviewEvents,
  rSeriesLightingPreviewSpeed,
} from "../../devices/mechanical-keyboard/r-series-lighting";
import type { LightPress } from "../../devices/mechanical-keyboard/r-series-preview";
import type { LayoutKey, LayoutRecord } from "../../registry/key-records";
import type { MechanicalContext } from "./context";
import { rgb } from "./lighting-panel";

/** Plays the effects of R Series keyboards in the 2D view. These boards don't report the colors of their keys. */
export interface EffectPreview extends Pick<MechanicalController, "previewPhysicalKey"> {
  syncRSeriesLightingPreview(): void;
  stopRSeriesLightingPreview(): void;
  registerRSeriesPreviewPress(index: number, stamp?: number): void;
  clearRSeriesPreviewPresses(): void;
  restartRSeriesPreviewClock(): void;
}

const FRAME_MS = 16;
/**
 * When a 25th press arrives, the oldest one is dropped.
 */
const MOST_PRESSES = 24;
/** Seconds within which a press and a click on the same key count as one. */
const SAME_PRESS = 0.12;
const REACTIVE: readonly string[] = ["Ripple out", "Ripple on", "Reactive"];
const FAINTEST = 0.005;

export function createEffectPreview({
  state,
  model,
  runtime,
  parts,
  ports,
}: MechanicalContext): EffectPreview {
  let startedAt = performance.now();
  let request = 0;
  let paintedAt = 0;
  let presses: LightPress[] = [];

  // Stamps must be milliseconds on the clock of `performance.now()`, which animation frames use
  // too. With a start at 5000, a stamp of 6500 gives 1.5 seconds.
  const secondsAt = (stamp: number) => (stamp - startedAt) / 1000;
  // The highest speed counts as 4 while there is no config or it reports 0.
  const rate = () => rSeriesLightingPreviewSpeed(runtime.lighting.speed, runtime.config?.lightMaxSpeed || 4);

  function canBeSeen(): boolean {
    const isHidden = runtime.backgrounded || document.hidden || !ports.isPageOpen();
    // The typing test replaces the keyboard on screen.
    return !isHidden && model.playsEffects() && ports.viewOnScreen() === "2d" && state.activeTab !== "typing";
  }

  function stop(): void {
    cancelAnimationFrame(request);
    request = 0;
    paintedAt = 0;
  }

  /** Draws a frame. Returns whether the effect continues. */
  function paint(now: number): boolean {
    const { layout } = state;
    // Returning false ends the loop, and nothing here starts it again by itself: a sync is needed
    // once the keyboard can be seen again.
    if (!canBeSeen() || !layout) return false;
    const { lighting, lightingColorValue, keyColors } = runtime;
    const { mode, brightness, direction, colorMode } = lighting;
    const modelKey = model.key();
    const time = secondsAt(now);
    const speed = rate();
    // The result replaces the stored presses, so those left out here are gone for later frames
    // too.
    presses = rSeriesLightingPreviewEvents(modelKey, mode, presses, time, speed);
    // Brightness is limited to 0 to 4 and passed as a fraction, so 3 becomes 0.75.
    const options = {
      ...{ modelKey, mode, time, speed, direction, events: presses },
      brightness: Math.min(4, Math.max(0, brightness)) / 4,
      rainbow: colorMode === model.rainbow(),
      solidColor: rgb({ ...lighting, value: lightingColorValue }),
    };
    for (const key of layout.keys) {
      const light = parts.keycap(key.index)?.querySelector<HTMLElement>(".paint");
      if (!light) continue;
      const { index } = key;
      const place = center(key, layout);
      const shown = rSeriesLightingPreviewColor({
        ...options,
        ...place,
        index,
        keyColor: keyColors.get(index),
      });
      const { r, g, b } = shown.color;
      light.hidden = shown.opacity <= FAINTEST;
      light.style.setProperty("background-color", `rgb(${r} ${g} ${b})`);
      light.style.setProperty("opacity", String(shown.opacity));
    }
    return rSeriesLightingPreviewAnimated(modelKey, mode, presses.length);
  }

  function run(now: number): void {
    // This request has been delivered. If the effect has ended, 0 remains as the sign that no
    // frame is pending.
    request = 0;
    // Some screens ask for more frames than this needs.
    const animates = now - paintedAt < FRAME_MS || paint(now);
    // Must follow the paint, whose condition needs the previous time. After a paint at 100, frames
    // at 107 and 114 are skipped but keep the loop going, and one at 121 paints.
    if (now - paintedAt >= FRAME_MS) paintedAt = now;
    if (animates) request = requestAnimationFrame(run);
  }

  function sync(): void {
    // Cancels the pending frame first. Otherwise each sync would add another loop beside the
    // running one.
    stop();
    if (paint(performance.now())) request = requestAnimationFrame(run);
  }

  function register(index: number, stamp = performance.now()): void {
    const { mode } = runtime.lighting;
    const { layout } = state;
    const key = layout?.keys.find((each) => each.index === index);
    const { label } = model.effect(mode);
    if (!layout || !key || !model.playsEffects() || !REACTIVE.includes(label)) return;
    const moment = secondsAt(stamp);
    const last = presses.at(-1);
    // Compares with the latest press only. The same key at 1.00 and 1.08 seconds counts once, but
    // another key pressed in between makes both count.
    if (last?.index === index && moment - (last.startedAt ?? 0) < SAME_PRESS) return;
    // "Ripple on" keeps just the newest press, while the other reactive effects let presses
    // overlap.
    const others = label === "Ripple on" ? [] : presses;
    presses = [...others, { mode, index, ...center(key, layout), startedAt: moment }].slice(-MOST_PRESSES);
    sync();
  }

  // Hiding the page makes the paint return false, which ends the loop; showing it starts the loop
  // again. The clock runs on meanwhile.
  document.addEventListener("visibilitychange", sync);

  return {
    syncRSeriesLightingPreview: sync,
    stopRSeriesLightingPreview: stop,
    registerRSeriesPreviewPress: register,
    clearRSeriesPreviewPresses() {
      presses = [];
    },
    restartRSeriesPreviewClock() {
      // Stored presses hold times relative to the old start, so they must be emptied together with
      // this change.
      startedAt = performance.now();
      presses = [];
    },

    previewPhysicalKey(index, pressed) {
      // Without a keycap to show the press on, the result is false and nothing is registered.
      const cap = model.playsEffects() && ports.viewOnScreen() === "2d" ? parts.keycap(index) : null;
      if (!cap) return false;
      cap.classList.toggle("is-physically-pressed", pressed);
      if (pressed) register(index);
      return true;
    },
  };
}

/** Returns the center of a key as a fraction of the board's size. */
function center({ x, y, width, height }: LayoutKey, board: LayoutRecord): { x: number; y: number } {
  return {
    x: (x + width / 2) / Math.max(1, board.width),
    y: (y + height / 2) / Math.max(1, board.height),
  };
}
