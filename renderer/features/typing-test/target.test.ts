/*
 * Checks how the text to type is built for each mode and when it is extended. A fixed random
 * source makes the results predictable, so word counts, added marks and numbers can be compared
 * exactly.
 */
import { expect, test } from "vitest";
import { createTypingTestState, type TypingState } from "../../core/state/typing";
import { buildTarget, extendTarget } from "./target";

/**
 * Makes each random choice take the first entry of its list.
 */
const first = () => 0;
const target = (options: Partial<TypingState>) =>
  buildTarget({ ...createTypingTestState(), ...options }, first);

// A timed test gets five words per second, but at least 120: 15 seconds would give only 75.
test.each<[options: Partial<TypingState>, words: number]>([
  [{ mode: "time", duration: 15 }, 120],
  [{ mode: "time", duration: 120 }, 600],
  [{ mode: "words", wordCount: 10 }, 10],
  [{ mode: "zen" }, 180],
])("%o has %i words", (options, words) => {
  expect(target(options).split(" ")).toHaveLength(words);
});

test("some words have numbers or punctuation", () => {
  const words = target({ mode: "words", wordCount: 25, numbers: true, punctuation: true }).split(" ");
  // Keeps the words with something added, and cuts off the six letters of the word that `first`
  // picks. At place 10 the number is (10 + 2) * 7 = 84, and at place 17 it is 133 % 100 = 33,
  // followed by a mark.
  const marked = words.flatMap((word, place) => (/^[a-z]+$/.test(word) ? [] : [[place, word.slice(6)]]));
  expect(marked).toEqual([
    [2, ","],
    [3, "35"],
    [7, ","],
    [10, "84"],
    [12, ","],
    [17, "33,"],
    [22, ","],
    [24, "82"],
  ]);
});

// Blank text falls back to the built-in sentence. A letter with a separate accent becomes one
// character, so one key press can match it.
test.each([
  [" \n ", "rapid trigger makes every key feel immediate and clean"],
  ["  Don't\n\tPANIC,  42! ", "Don't PANIC, 42!"],
  ["cafe\u0301", "caf\u00e9"],
  ["“It’s” – well…", `"It's" - well...`],
])("the user's own text %j becomes %j", (customText, expected) => {
  expect(target({ mode: "custom", customText })).toBe(expected);
});

test("a quote only has punctuation if the user wants it, and never follows itself", () => {
  const long = { mode: "quote", quoteSize: "long" } as const;
  const plain = target(long);
  expect(plain).toMatch(/^[a-z ]+$/);
  expect(target({ ...long, punctuation: true }).replace(/[,:]/g, "")).toBe(plain);
  // `first` would pick the same quote again if the current target weren't left out of the choices.
  expect(target({ ...long, target: plain })).not.toBe(plain);
});

test("the text is extended before its end is visible", () => {
  const state = createTypingTestState();
  state.target = buildTarget(state, first);
  const words = state.target.split(" ");
  const typeUpTo = (word: number) => {
    // The space at the end means that the last of these words is complete.
    state.typed = `${words.slice(0, word).join(" ")} `;
    extendTarget(state, first);
    return state.target.split(" ").length;
  };
  // Changing the duration now leaves the 150 words as they are, and an extension adds 120 whatever
  // the duration.
  state.duration = 15;
  // The word being typed isn't counted as left. With 37 words to go, 36 are left and nothing
  // happens; with 36 to go, 35 are left and 120 are added.
  expect([typeUpTo(words.length - 37), typeUpTo(words.length - 36)]).toEqual([150, 270]);
});
