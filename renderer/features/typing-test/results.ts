/*
 * Fills the results panel from a finished test: score, grade, test name, letter counts,
 * consistency, time and a chart with one bar per sample. It needs the test to have ended, because
 * the time is read from the stored end.
 */
import type { TypingSample, TypingState } from "../../core/state/typing";
import type { TypingTestContext } from "./context";
import { consistency, elapsedMs, type Figures, grade, score } from "./figures";

/** Lowest top value of the chart, so that a slow test has space above it too. */
const LOWEST_TOP = 40;
/**
 * Lowest height of a bar in percent, so that a speed of 0 still shows.
 */
const LOWEST_BAR = 3;

/** Shows the results of a finished test. */
export function showResults({ typing, dom, setText }: TypingTestContext, figures: Figures): void {
  const evenness = consistency(typing.samples);
  const points = score(figures, evenness);
  const { correct, wrong, missed, extra } = figures;
  setText(dom.typingResultScore, points);
  setText(dom.typingResultGrade, grade(points));
  setText(dom.typingResultTest, testName(typing));
  setText(dom.typingResultCharacters, [correct, wrong, missed, extra].join("/"));
  setText(dom.typingResultConsistency, `${evenness}%`);
  // The clock value of 0 doesn't matter once the test has ended. A test of 400 ms would round to
  // 0, so it shows as 1s.
  setText(dom.typingResultTime, `${Math.max(1, Math.round(elapsedMs(typing, 0) / 1000))}s`);
  dom.typingResultChart.replaceChildren(...bars(typing.samples));
}

/**
 * Joins the parts that apply, such as "words 25 punct". Options that are off and the empty ones of
 * zen and custom are dropped, so no double spaces appear.
 */
function testName({ mode, duration, wordCount, quoteSize, punctuation, numbers }: TypingState): string {
  const options = { time: duration, words: wordCount, quote: quoteSize, zen: "", custom: "" };
  return [mode, options[mode], punctuation && "punct", numbers && "nums"].filter(Boolean).join(" ");
}

function bars(samples: readonly TypingSample[]): HTMLElement[] {
  // Both speeds of a sample share this scale. With raw speeds of 20 and 30 the top stays at 40,
  // which gives heights of 50% and 75%.
  const top = Math.max(LOWEST_TOP, ...samples.map(({ raw }) => raw));
  const height = (speed: number) => `${Math.max(LOWEST_BAR, (speed / top) * 100)}%`;
  return samples.map(({ t, wpm, raw, errors }, place) => {
    const bar = document.createElement("span");
    bar.className = "typing-chart-bar";
    // Marks a bar if the errors rose since the sample before. The first bar is compared with
    // itself, so it is never marked.
    bar.classList.toggle("has-error", errors > (samples[place - 1]?.errors ?? errors));
    bar.title = `${Math.round(t)}s - ${wpm} wpm`;
    bar.style.setProperty("--wpm", height(wpm));
    bar.style.setProperty("--raw", height(raw));
    return bar;
  });
}
