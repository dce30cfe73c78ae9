/*
 * Holds the built-in typing material as read-only data: a pool of single words, and whole
 * sentences grouped by length. The quotes are keyed by the quoteSize type of the typing state, so
 * the groups here must match the sizes declared there.
 */
import type { TypingState } from "../../core/state/typing";

/**
 * The lines are joined before the split, so each one except the last needs its space at the end.
 * Without it, two words would merge at the line break, such as "cleanclick". A double space would
 * add an empty word to the pool.
 */
export const WORDS: readonly string[] = (
  "accent actuation alloy anchor angle balance base board bottom bounce cable calm cap carbon case chord clean " +
  "click column control cursor debounce deep depth desk detent double early edge effort enter even fast feather " +
  "finger firm flow foam focus frame gentle glide grip hall hand home hover index key keycap latch layer layout " +
  "legend letter level light linear magnet margin matrix measure motion palm pattern pitch plate polling precise " +
  "press pulse quick quiet rapid reach release rest return rhythm row sensor signal smooth space speed spring " +
  "steady stem switch tempo thumb touch travel trigger typing wrist"
).split(" ");

/** In lower case, like all texts except the user's own */
export const QUOTES: Readonly<Record<TypingState["quoteSize"], readonly string[]>> = {
  short: [
    "a light touch goes further than a heavy hand ever will",
    "slow down until every letter lands and speed will follow",
    "good keys disappear under your fingers and leave the words",
  ],
  medium: [
    "the quickest typists never seem to hurry, they simply waste no movement along the way",
    "rest your hands where they feel at home, and let every finger look after its own keys",
    "a press begins long before the bottom, and the best boards notice the first small step",
  ],
  long: [
    "a keyboard is learned in one of two ways: through the eyes, which takes an afternoon, or through the hands, which takes several weeks and lasts a whole lifetime",
    "listen to the sound of your own typing and you will soon notice where the rhythm breaks, which fingers arrive late, and which letters they still search for",
    "a magnet moves, a sensor counts the distance, and somewhere between the two a thought becomes a letter, long before your finger has reached the end of its travel",
  ],
};
