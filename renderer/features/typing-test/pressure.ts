import type { TypingTestContext } from "./context";

/** Speed at which the meter falls. A full one is empty after 385 ms. */
const FALL_PER_MS = 0.0026;
const EMPTY = 0.01;

export interface PressureMeter {
  /**
   * Shows a keystroke in the test. If the keyboard reports the depth of its keys, that is shown instead of
   * `level`.
   */
  strike(key: string, level: number, isError?: boolean): void;
  /** Sets the meter to a fixed level. */
  rest(label: string, level: number): void;
  /** Shows the depth of a key, as the keyboard reports it in steps. */
  follow(index: number, depth: number): void;
  keyName(code: string, letter: string): string;
}

export function createPressureMeter(context: TypingTestContext): PressureMeter {
  const { typing, dom, setText } = context;
  const surfaces = [dom.typingWrap, dom.typingPressure];
  let isError = false;

  const deepest = () => Math.max(0, ...context.getLiveDepths().values());
  const reported = () => (context.isActive() ? deepest() / context.getTravelMax() : 0);

  function draw(): void {
    const percent = Math.round(typing.pressure * 100);
    for (const surface of surfaces) {
      surface.style.setProperty("--typing-pressure", `${percent}%`);
      surface.classList.toggle("is-pressure-error", isError);
    }
    setText(dom.typingPressureValue, `${percent}%`);
    setText(dom.typingSwitchPressure, percent);
    setText(dom.typingLastKey, typing.lastKey);
  }

  function set(level: number): void {
    typing.pressure = Math.min(1, level);
    typing.lastPressureAt = performance.now();
    draw();
    typing.pressureFrame ??= requestAnimationFrame(fall);
  }

  /** Lowers the meter, but never below what the keyboard reports. */
  function fall(): void {
    typing.pressureFrame = null;
    const now = performance.now();
    const level = typing.pressure - (now - typing.lastPressureAt) * FALL_PER_MS;
    typing.pressure = Math.min(1, Math.max(level, reported()));
    typing.lastPressureAt = now;
    if (typing.pressure > EMPTY) {
      typing.pressureFrame = requestAnimationFrame(fall);
    } else {
      typing.pressure = 0;
      isError = false;
    }
    draw();
  }

  return {
    strike(key, level, wrong = false) {
      typing.lastKey = key;
      isError = wrong;
      set(reported() || level);
    },

    rest(label, level) {
      typing.lastKey = label;
      isError = false;
      set(level);
    },

    follow(index, depth) {
      if (!context.isActive()) return;
      const key = context.getLayout()?.keys.find((key) => key.index === index);
      // If several keys are pressed, show the name of the deepest one.
      if (depth > 0 && depth >= deepest() && typing.status !== "finished") {
        typing.lastKey = key?.name || key?.code || "Analog";
      }
      set(Math.max(depth, deepest()) / context.getTravelMax());
    },

    keyName(code, letter) {
      const key = code ? context.getLayout()?.keys.find((key) => key.code === code) : null;
      if (key) return key.name || key.code;
      return letter === " " ? "Space" : letter.toUpperCase();
    },
  };
}
