import type { TypingState } from "../../studio/core/state/typing";
import { QUOTES, WORDS } from "./texts";

/** Gives a number from 0 up to 1. */
type Random = () => number;

/** A text that goes on gets so many words more when fewer than these are left. */
const WORDS_AHEAD = 36;
const WORDS_MORE = 120;
const ZEN_WORDS = 180;
const OWN_TEXT = "rapid trigger makes every key feel immediate and clean";
const MARKS = [",", ".", ";", ":"];
/** Printed texts have marks that no key writes. */
const PRINTED_MARKS: readonly (readonly [printed: RegExp, typed: string])[] = [
  [/[‘’]/g, "'"],
  [/[“”]/g, '"'],
  [/[–—]/g, "-"],
  [/…/g, "..."],
];

/** What is to be typed. Another quote than the last one, so that a new text is new. */
export function buildTarget(test: TypingState, random: Random): string {
  const words = (count: number) => generatedWords(count, test, random);
  switch (test.mode) {
    case "quote": {
      const quotes = QUOTES[test.quoteSize].map((quote) =>
        test.punctuation ? quote : quote.replace(/[^\w ]/g, ""),
      );
      const others = quotes.filter((quote) => quote !== test.target);
      return pick(others, random);
    }
    case "custom":
      return typeable(test.customText) || OWN_TEXT;
    case "words":
      return words(test.wordCount);
    case "zen":
      return words(ZEN_WORDS);
    case "time":
      return words(Math.max(WORDS_MORE, test.duration * 5));
  }
}

/** A test against the clock and one without an end never run out of text. */
export function extendTarget(test: TypingState, random: Random): void {
  if (test.mode !== "time" && test.mode !== "zen") return;
  const wordsLeft = test.target.slice(test.typed.length).split(" ").length - 1;
  if (wordsLeft < WORDS_AHEAD) test.target += ` ${generatedWords(WORDS_MORE, test, random)}`;
}

function typeable(text: string): string {
  // A letter with its accent is one character, as it is typed.
  let result = text.normalize().replace(/\s+/g, " ").trim();
  for (const [printed, typed] of PRINTED_MARKS) result = result.replace(printed, typed);
  return result;
}

function generatedWords(count: number, { numbers, punctuation }: TypingState, random: Random): string {
  const words = Array.from({ length: count }, (_, place) => {
    const number = numbers && place % 7 === 3 ? ((place + 2) * 7) % 100 : "";
    const mark = punctuation && place % 5 === 2 ? pick(MARKS, random) : "";
    return `${pick(WORDS, random)}${number}${mark}`;
  });
  return words.join(" ");
}

function pick(choices: readonly string[], random: Random): string {
  return choices[Math.floor(random() * choices.length)] ?? "";
}
