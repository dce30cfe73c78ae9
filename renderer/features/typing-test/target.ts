import type { TypingState } from "../../core/state/typing";
import { QUOTES, WORDS } from "./texts";

/** Returns a number from 0 up to, but not including, 1. */
type Random = () => number;

/** Number of remaining words at which an endless text is extended. */
const WORDS_AHEAD = 36;
const WORDS_MORE = 120;
const ZEN_WORDS = 180;
const OWN_TEXT = "rapid trigger makes every key feel immediate and clean";
const MARKS = [",", ".", ";", ":"];
/** Typographic characters that no key types, with their replacements. */
const PRINTED_MARKS: readonly (readonly [printed: RegExp, typed: string])[] = [
  [/[‘’]/g, "'"],
  [/[“”]/g, '"'],
  [/[–—]/g, "-"],
  [/…/g, "..."],
];

/** Returns the text to type. It never returns the same quote twice in a row. */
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

/** Extends the text of tests that end by time or not at all. */
export function extendTarget(test: TypingState, random: Random): void {
  if (test.mode !== "time" && test.mode !== "zen") return;
  const wordsLeft = test.target.slice(test.typed.length).split(" ").length - 1;
  if (wordsLeft < WORDS_AHEAD) test.target += ` ${generatedWords(WORDS_MORE, test, random)}`;
}

function typeable(text: string): string {
  // Combine each letter with its accent into one character, as it is typed.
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
