import type { TypingTestController } from "../../core/controllers";
import { createChoices } from "./choices";
import type { TypingTestContext } from "./context";
import { figures, shownSeconds } from "./figures";
import { createKeys } from "./keys";
import { createPressureMeter } from "./pressure";
import { eraseLetter, goOn, passTime, pause, restart, typeLetter } from "./progress";
import { createPrompt } from "./prompt";
import { showResults } from "./results";

/** Longest time between two frames while the window is on screen and the computer is awake. */
const LONGEST_FRAME_MS = 1000;

/** The loaded test, with what its own controls do. */
export interface TypingTest extends TypingTestController {
  focusInput(): void;
  /** Handles text that was typed or composed in the test's field. */
  handleText(event: InputEvent | CompositionEvent): void;
  /** Restarts with the same text, unless `regenerate` asks for a new one. */
  restart(options?: { regenerate?: boolean; focus?: boolean }): void;
}

export function createTypingTest(context: TypingTestContext): TypingTest {
  const { typing, dom, setText, isActive } = context;
  const wrap = dom.typingWrap;
  const pressure = createPressureMeter(context);
  const showPrompt = createPrompt(context);
  const showChoices = createChoices(context, () => begin({ regenerate: true }));
  const keys = createKeys(context, { type, erase, restart: () => begin() });
  let lastFrame = 0;

  function showFigures(): void {
    const now = performance.now();
    const { mode, status, pausedAt, punctuation, numbers } = typing;
    const isRunning = status === "running" && !pausedAt;
    const isFinished = status === "finished";
    for (const surface of [wrap, dom.typingPressure]) surface.classList.toggle("is-running", isRunning);
    wrap.classList.toggle("is-finished", isFinished);
    const names = { idle: mode === "zen" ? "Zen" : "Ready", running: "Live", finished: "Done" };
    setText(dom.typingStatus, pausedAt ? "Paused" : names[status]);
    setText(dom.typingLanguage, punctuation || numbers ? "English+" : "English");

    const values = figures(typing, now);
    for (const element of [dom.typingWpm, dom.typingResultWpm]) setText(element, values.wpm);
    for (const element of [dom.typingRaw, dom.typingResultRaw]) setText(element, values.raw);
    setText(dom.typingAccuracy, values.accuracy);
    setText(dom.typingResultAccuracy, `${values.accuracy}%`);
    setText(dom.typingTime, shownSeconds(typing, now));
    setText(dom.typingErrors, values.errors);
    setText(dom.typingChars, values.chars);
    setText(dom.typingModeLabel, mode);
  }

  /** Redraws everything that changes with the user's letters. */
  function draw(): void {
    showPrompt();
    showFigures();
    dom.typingResults.hidden = typing.status !== "finished";
  }

  function watchClock(): void {
    if (typing.timerFrame !== null) return;
    lastFrame = performance.now();
    typing.timerFrame = requestAnimationFrame(tick);
  }

  function tick(): void {
    typing.timerFrame = null;
    if (typing.status !== "running") return;
    const now = performance.now();
    const wasAway = now - lastFrame > LONGEST_FRAME_MS;
    const canType = isActive() && document.hasFocus();
    // The time that the user couldn't type doesn't count.
    if (wasAway || !canType) pause(typing, lastFrame);
    if (canType) goOn(typing, now);
    if (!canType) {
      showFigures();
    } else if (passTime(typing, now)) {
      end();
    } else {
      showFigures();
      watchClock();
    }
  }

  function end(): void {
    draw();
    showResults(context, figures(typing, 0));
    pressure.rest("Done", 0.18);
  }

  function begin({ regenerate = false, focus = true } = {}): void {
    restart(typing, regenerate);
    keys.disarm();
    wrap.classList.remove("is-error-impact");
    draw();
    pressure.rest("Ready", 0);
    if (focus) focusInput();
  }

  function type(letter: string, code: string): void {
    const isCorrect = typeLetter(typing, letter, performance.now());
    if (isCorrect === null) return;
    strike(pressure.keyName(code, letter), isCorrect ? 1 : 0.62, !isCorrect);
    if (typing.status === "finished") end();
  }

  function erase(): void {
    if (eraseLetter(typing, performance.now())) strike("Backspace", 0.48);
  }

  function strike(key: string, level: number, isError = false): void {
    draw();
    watchClock();
    pressure.strike(key, level, isError);
    wrap.classList.remove("is-key-impact", "is-error-impact");
    // Reading the size lets the animation start again.
    void wrap.offsetWidth;
    wrap.classList.add(isError ? "is-error-impact" : "is-key-impact");
  }

  /**
   * Focuses the field now, for the next key, and again later, in case a click moves the focus or the page was
   * still hidden.
   */
  function focusInput(): void {
    const focus = () => isActive() && dom.typingInput.focus({ preventScroll: true });
    focus();
    setTimeout(focus);
  }

  return {
    show() {
      if (typing.target) draw();
      else begin({ focus: false });
      showChoices();
      if (dom.typingCustomText.value !== typing.customText) dom.typingCustomText.value = typing.customText;
      focusInput();
    },
    focusInput,
    handleKeydown: keys.handleKeydown,
    handleText: keys.handleText,
    restart: begin,
    updatePressureFromDepth: pressure.follow,
  };
}
