/*
 * Drives the typing test in a real browser page with real key presses, and checks both the stored
 * state and what the page shows. One page serves all tests, so the hooks bring it back to the same
 * start: the typing tab, the custom text "act now", nothing typed and the focus in the typing
 * input. Events that a keyboard can't produce here, such as composition and paste, are dispatched
 * by hand.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "../../styles.css";
import "../../styles-keyboards.css";
import { bindKeys } from "../../studio/events/keys";
import { createSurfaces } from "../../studio/navigation/surfaces";
import { openTestPage } from "../../studio/test/page";
import { wireTypingTest } from "../../studio/wiring/typing-test";
import { createTypingTestController } from ".";

const studio = openTestPage((studio) => ({
  typingTest: createTypingTestController(wireTypingTest(studio)),
}));
const { state, dom, page } = studio;
const { setDeviceSurface } = createSurfaces(studio);
const own = (text: string) => userEvent.fill(dom.typingCustomText, text);
/**
 * Finds a button by its exact text. If there is none, nothing is clicked, and the failure only
 * shows in a later expectation.
 */
const choose = (name: string) =>
  [...dom.typingWrap.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click();
/**
 * Polls, because the focus may arrive some time after the action that causes it.
 */
const hasFocus = () => expect.poll(() => document.activeElement).toBe(dom.typingInput);
/**
 * Reduces each letter to its mark: the class names that all letters or spaces have are removed, so
 * a letter that wasn't reached yet gives "".
 */
const looks = () =>
  [...dom.typingText.querySelectorAll(".typing-char")].map(({ className }) =>
    className.replace(/typing-char|is-space| /g, ""),
  );

// The class has to be there for the test to run: without it, typing is paused, as one of the cases
// below shows.
beforeAll(() => {
  document.body.classList.add("is-studio-open");
  bindKeys(studio);
  page.navigation.setTab("typing");
});

// Waits for the focus that opening the tab brings before it changes anything. Restart comes after
// the text is filled in, so that nothing typed in the previous test is left.
beforeEach(async () => {
  await hasFocus();
  choose("custom");
  await own("act now");
  choose("Restart");
  await hasFocus();
});

// A test may end on another tab, above all if it fails halfway. The next one waits for the focus
// without opening the tab itself.
afterEach(() => page.navigation.setTab("typing"));

test("letters are marked, a test ends with its text, and its results stay until the next one", async () => {
  await userEvent.keyboard("axt");
  expect(looks()).toEqual(["is-correct", "is-wrong", "is-correct", "is-current", "", "", ""]);
  // Two Backspaces leave "a", and "ct" completes "act". The corrected x no longer counts as an
  // error.
  await userEvent.keyboard("{Backspace}{Backspace}ct");
  expect([dom.typingErrors, dom.typingStatus].map((node) => node.textContent)).toEqual(["0", "Live"]);
  // The seventh letter ends the test although it is wrong: "act noq" has 6 correct letters and 1
  // wrong one.
  await userEvent.keyboard(" noq");
  expect(dom.typingResults.checkVisibility()).toBe(true);
  expect(dom.typingResultCharacters.textContent).toBe("6/1/0/0");
  // Typing after the end must change nothing, so the count stays at 7.
  await userEvent.keyboard("more");
  expect(dom.typingChars.textContent).toBe("7");
  await userEvent.keyboard("{Tab}{Enter}");
  expect([dom.typingResults.hidden, dom.typingText.textContent, dom.typingChars.textContent]).toEqual([
    true,
    "act now",
    "0",
  ]);
});

// The last column is what remains of "ac": Escape and Control+R start over, while Enter and
// shortcuts of others neither clear nor add letters.
test.each([
  ["Escape", "{Escape}", ""],
  ["Control+R", "{Control>}r{/Control}", ""],
  ["Enter alone", "{Enter}", "ac"],
  ["another shortcut", "{Control>}b{/Control}", "ac"],
])("%s leaves %s typed", async (_name, keys, left) => {
  await userEvent.keyboard(`ac${keys}`);
  expect(state.typing.typed).toBe(left);
});

test("letters that are composed count once, and a paste isn't typed", async () => {
  await own("é!");
  dom.typingInput.focus();
  const compose = (type: string, data: string) =>
    dom.typingInput.dispatchEvent(
      type === "compositionend"
        ? new CompositionEvent(type, { data })
        : new InputEvent(type, { data, inputType: "insertCompositionText", isComposing: true }),
    );
  // An accent and its finished letter arrive as two inputs, then once more as the end of the
  // composition. Only one "é" may be counted.
  for (const data of ["´", "é"]) compose("beforeinput", data);
  compose("compositionend", "é");
  expect(state.typing.typed).toBe("é");

  // The pasted "!" is just the letter that is expected next, so it would be accepted if pastes
  // were treated as typing.
  const paste = new InputEvent("beforeinput", { data: "!", inputType: "insertFromPaste", cancelable: true });
  dom.typingInput.dispatchEvent(paste);
  expect([state.typing.typed, paste.defaultPrevented]).toEqual(["é", true]);
});

test("other controls get their own key presses", async () => {
  await userEvent.type(dom.typingCustomText, "!");
  expect([state.typing.customText, state.typing.typed]).toEqual(["act now!", ""]);
  const words = [...dom.typingText.querySelectorAll(".typing-word")].map(({ textContent }) => textContent);
  expect(words).toEqual(["act", "now!"]);
  dom.typingInput.focus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(document.activeElement).toBe(dom.typingRestartButton);
  // The space presses the control that has the focus. That moves the focus back to the input, but
  // the space itself must not be typed there.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift} ");
  await hasFocus();
  expect(state.typing.typed).toBe("");
});

test("the test waits while the user is elsewhere", async () => {
  await userEvent.keyboard("ac");
  const dialog = document.querySelector<HTMLElement>('.modal-overlay:has([aria-modal="true"])');
  // Pairs of leaving and coming back. Each pair has to undo itself completely, as the next one
  // starts from the same running test.
  const leave: [() => void, () => void][] = [
    [() => page.navigation.setTab("trigger"), () => page.navigation.setTab("typing")],
    [() => setDeviceSurface("hub"), () => setDeviceSurface("studio")],
    [() => dialog?.removeAttribute("hidden"), () => dialog?.setAttribute("hidden", "")],
    [
      () => document.body.classList.remove("is-studio-open"),
      () => document.body.classList.add("is-studio-open"),
    ],
  ];
  for (const [go, comeBack] of leave) {
    go();
    await expect.poll(() => dom.typingStatus.textContent).toBe("Paused");
    // Without the blur, the key would go straight to the input. This way, it also checks the key
    // handling of the whole page.
    dom.typingInput.blur();
    await userEvent.keyboard("t");
    expect([state.typing.typed, state.typing.timerFrame]).toEqual(["ac", null]);
    comeBack();
    dom.typingInput.focus();
    await userEvent.keyboard("{Backspace}c");
    expect([state.typing.typed, dom.typingStatus.textContent]).toEqual(["ac", "Live"]);
  }
  // The page stood still. Its clock continues without that time.
  const { startedAt } = state.typing;
  // Blocks the page on purpose, so that no frame can run for 1.1 seconds. The start time must then
  // move forward by about that much.
  for (const end = performance.now() + 1100; performance.now() < end; );
  await expect.poll(() => state.typing.startedAt - startedAt).toBeGreaterThan(1000);
  expect(dom.typingStatus.textContent).toBe("Live");
  // The user is in another window.
  const focus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  await expect.poll(() => dom.typingStatus.textContent).toBe("Paused");
  focus.mockRestore();
});

test("a long text scrolls by line, and the current line stays in the middle", async () => {
  choose("time");
  await hasFocus();
  const top = (letter: Element | null) => (letter as HTMLElement).offsetTop;
  const [first] = dom.typingText.querySelectorAll(".typing-char");
  const lineHeight = Number.parseFloat(getComputedStyle(dom.typingText).lineHeight);
  const line = () => (top(dom.typingText.querySelector(".is-current")) - top(first as Element)) / lineHeight;
  // Maps each line of the current letter to the lines scrolled by then. Later letters overwrite
  // earlier ones, so the value at the end of a line counts.
  const lines = new Map<number, number>();
  while (line() < 3) {
    // Takes the next expected letter from the text, as the words of this mode aren't known in
    // advance.
    const data = dom.typingText.textContent.slice(state.typing.typed.length)[0];
    dom.typingInput.dispatchEvent(new InputEvent("beforeinput", { data, inputType: "insertText" }));
    lines.set(line(), dom.typingText.scrollTop / lineHeight);
  }
  // From the third line on, the text is scrolled by one line less than the current line's number,
  // which leaves one line visible above it.
  expect([...lines]).toEqual([
    [0, 0],
    [1, 0],
    [2, 1],
    [3, 2],
  ]);
});

test("the meter shows the depth that the keyboard reports, or else only that a key was pressed", async () => {
  const meter = () => Number.parseInt(dom.typingPressureValue.textContent, 10);
  const showsError = () => dom.typingPressure.classList.contains("is-pressure-error");
  // The meter falls by itself, perhaps before the key press is reported here.
  const hits: number[] = [];
  // Records the meter at every change while the error mark is on, because a single look afterwards
  // could come too late.
  const watched = new MutationObserver(() => showsError() && hits.push(meter()));
  watched.observe(dom.typingPressure, {
    attributes: true,
    childList: true,
    characterData: true,
    subtree: true,
  });
  await userEvent.keyboard("x");
  await expect.poll(() => Math.max(0, ...hits)).toBeGreaterThan(0);
  await expect.poll(meter).toBe(0);
  watched.disconnect();
  expect(showsError()).toBe(false);

  const press = (index: number, share: number) => {
    // The depth is stored as well as reported, since the meter keeps reading the stored depths: it
    // falls to 0 once they are cleared.
    state.liveDepths.set(index, page.trigger.getTravelMax() * share);
    page.typingTest?.updatePressureFromDepth(index, page.trigger.getTravelMax() * share);
  };
  state.layout = { keys: [{ index: 3, name: "C", code: "KeyC" }] } as never;
  press(3, 0.5);
  press(4, 0.25);
  // Key 3 is pressed halfway and key 4 a quarter, so 50 must be shown although 25 was reported
  // last. The wait gives the meter time to fall if it ignored the held depth.
  await userEvent.keyboard("c");
  await new Promise((passed) => setTimeout(passed, 100));
  expect([meter(), dom.typingLastKey.textContent]).toEqual([50, "C"]);
  state.liveDepths.clear();
  await expect.poll(meter).toBe(0);
});
