/*
 * Checks the steps of a typing test on a plain state object with made-up times, so no page or real
 * clock is involved. A helper types a string at a fixed pace and returns the state with the time
 * of its last letter. The tests then move that time on by hand and read figures, remaining seconds
 * or samples from the state. The last two groups pass bare values to the consistency and grade
 * functions.
 */
import { expect, test } from "vitest";
import { createTypingTestState, type TypingState } from "../../core/state/typing";
import { consistency, figures, grade, score, shownSeconds } from "./figures";
import { eraseLetter, passTime, pause, restart, typeLetter } from "./progress";

const START = 5000;

/** Types one letter per `pace` milliseconds; "<" deletes one. */
function typed(letters: string, options: Partial<TypingState> = {}, pace = 200) {
  // The options must be in place before `restart`, which builds the target from them. Custom mode
  // makes the target exactly `customText`.
  const state: TypingState = { ...createTypingTestState(), mode: "custom", ...options };
  restart(state, true);
  // Starting one pace early puts the first letter exactly at START, so n letters span n - 1 paces.
  let now = START - pace;
  for (const letter of letters) {
    now += pace;
    if (letter === "<") eraseLetter(state, now);
    else typeLetter(state, letter, now);
  }
  return { state, now };
}

// Five letters count as a word: 21 letters are 4.2 words, and in 4 seconds that is 63 wpm. One
// wrong letter leaves 20 correct ones, hence 60 wpm with the raw speed unchanged. Deleting with
// nothing typed has no effect, and letters after the end are ignored.
test.each([
  ["", "act", { wpm: 0, raw: 0, accuracy: 100, errors: 0, missed: 0 }, "idle"],
  ["ab", "act", { correct: 1, wrong: 1, accuracy: 50, errors: 1, chars: 2 }, "running"],
  ["ab<", "act", { correct: 1, accuracy: 100, errors: 0, chars: 1 }, "running"],
  ["<a<<", "act", { accuracy: 100, errors: 0, chars: 0 }, "running"],
  ["acxact", "act", { correct: 2, errors: 1, chars: 3, missed: 0 }, "finished"],
  ["a👍b", "a👍b", { correct: 3, errors: 0, chars: 3 }, "finished"],
  // Typing 21 letters takes 4 seconds.
  ["quick hands type well", "quick hands type well", { wpm: 63, raw: 63, accuracy: 100 }, "finished"],
  ["quick hands type wel!", "quick hands type well", { wpm: 60, raw: 63, accuracy: 95 }, "finished"],
])("%j typed for %j", (letters, customText, expected, status) => {
  const { state, now } = typed(letters, { customText });
  expect(figures(state, now)).toMatchObject(expected);
  expect(state.status).toBe(status);
});

test("a timed test lasts exactly as long as it should, even if a frame is late", () => {
  const { state } = typed("a", { mode: "time", duration: 15 });
  expect([START + 1, START + 14_001].map((now) => shownSeconds(state, now))).toEqual([15, 1]);
  expect(passTime(state, START + 14_999)).toBe(false);
  // No frame has ended the test yet, so the letter is refused by its time alone.
  expect(typeLetter(state, "b", START + 15_010)).toBeNull();
  expect(passTime(state, START + 15_400)).toBe(true);
  // The end is set to 15,000 ms after the start, not to the late frame at 15,400.
  expect([state.endedAt - state.startedAt, state.typed, shownSeconds(state, 0)]).toEqual([15_000, "a", 0]);
  expect(figures(state, 0).missed).toBe(state.target.length - 1);
});

// The pause comes 1000 ms after the start. The next letter moves the start forward by the 89,200
// ms of the pause, so 2100 ms later the clock is at 3.1 seconds.
test("the clock stops from a pause to the next letter", () => {
  const { state, now } = typed("ab", { mode: "zen" });
  pause(state, now + 800);
  expect(shownSeconds(state, now + 60_000)).toBe(1);
  typeLetter(state, "c", now + 90_000);
  expect(shownSeconds(state, now + 92_100)).toBe(3);
});

test.each([15, 30, 60, 120])(
  "the samples of %i seconds fit the chart and cover the whole test",
  (duration) => {
    const { state } = typed("x", { mode: "time", duration });
    // The loop has no body, because `passTime` takes the samples itself, at 60 frames per second.
    for (let now = START; !passTime(state, now); now += 1000 / 60);
    const times = state.samples.map(({ t }) => t);
    // `slice(1)` shifts the places by one, so `times[place]` is the sample before `time`.
    const gaps = times.slice(1).map((time, place) => time - (times[place] ?? 0));
    expect(times.at(-1)).toBe(duration);
    expect(times.length).toBeLessThanOrEqual(32);
    expect(times.length).toBeGreaterThanOrEqual(16);
    expect(Math.max(...gaps, times[0] ?? 0)).toBeLessThan(duration / 15 + 0.1);
  },
);

test("an error in the first letters doesn't make an even run uneven", () => {
  const text = "steady hands ".repeat(8).trim();
  // The second letter is wrong, where few letters have been typed and one error weighs the most.
  const { state, now } = typed(`sx${text.slice(2)}`, { customText: text }, 100);
  const evenness = consistency(state.samples);
  expect(evenness).toBeGreaterThan(90);
  // Two letters within the first 100 ms would count as 240 wpm, while the whole run is at about
  // 121.
  expect(Math.max(...state.samples.map(({ raw }) => raw))).toBeLessThan(140);
  expect(score(figures(state, now), 100)).toBe(119);
});

test("the score of an even run without errors is its speed", () => {
  const text = "steady hands ".repeat(20).trim();
  const { state, now } = typed(text, { customText: text }, 120);
  expect([score(figures(state, now), consistency(state.samples)), figures(state, now).wpm]).toEqual([
    100, 100,
  ]);
});

// The speeds 60, 80 and 100 deviate by about 16 from their mean of 80, a fifth of it, which leaves
// 80%. A very uneven run gives 0, not a negative value.
test.each([
  [[0, 60, 80], 100],
  [[60, 80, 100], 80],
  [[1, 1, 1, 900], 0],
])("speeds of %j have a consistency of %i %%", (speeds, expected) => {
  expect(consistency(speeds.map((wpm) => ({ t: 1e6, wpm, raw: wpm, accuracy: 100, errors: 0 })))).toBe(
    expected,
  );
});

// Whole scores at the edges of the grades: 99 is still "locked", so "rapid" needs 100.
test.each([
  [100, "rapid"],
  [99, "locked"],
  [69, "stable"],
  [39, "warmup"],
  [0, "warmup"],
])("a score of %i is %s", (points, name) => expect(grade(points)).toBe(name));
