/*
 * Runs the dialog in a real browser and checks its answer, the focus and which events get past it.
 * Each test builds fresh markup and starts a question without awaiting it, because the promise
 * settles only after a click or key that answers.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { showProfileActionConfirmation } from "./confirmation";

function openQuestion() {
  document.body.innerHTML = `
    <button id="opener">Delete</button>
    <div id="overlay" hidden style="position: fixed; inset: 0; padding: 40px">
      <section><button id="no">Cancel</button><button id="yes">Delete profile</button></section>
    </div>`;
  const [opener, overlay, no, yes] = ["opener", "overlay", "no", "yes"].map(
    (id) => document.getElementById(id) as HTMLElement,
  ) as [HTMLElement, HTMLElement, HTMLElement, HTMLElement];
  // The dialog gives the focus back to whatever has it when the question opens.
  opener.focus();
  return { opener, overlay, no, yes, ask: () => showProfileActionConfirmation(overlay, no, yes) };
}

test.each([
  ["the confirming button", ({ yes }: ReturnType<typeof openQuestion>) => yes.click(), true],
  ["the cancelling button", ({ no }: ReturnType<typeof openQuestion>) => no.click(), false],
  ["a click beside the dialog", ({ overlay }: ReturnType<typeof openQuestion>) => overlay.click(), false],
  ["Escape", () => userEvent.keyboard("{Escape}"), false],
])("%s answers, and the focus goes back", async (_way, answer, expected) => {
  const question = openQuestion();
  const beneath = vi.fn();
  // Escape must not get here: the dialog stops it on the window, in the capture phase.
  document.addEventListener("keydown", beneath, { once: true });
  const asked = question.ask();
  // The focus moves in an animation frame, so it has to be polled.
  await expect.poll(() => document.activeElement).toBe(question.no);
  await answer(question);
  expect(await asked).toBe(expected);
  expect(question.overlay.hidden).toBe(true);
  expect(document.activeElement).toBe(question.opener);
  expect(beneath).not.toHaveBeenCalled();
  document.removeEventListener("keydown", beneath);
});

test("while a question is open, a second one counts as answered with no", async () => {
  const { ask, yes } = openQuestion();
  const first = ask();
  // The overlay is no longer hidden, so this call returns false at once and leaves the first
  // question's listeners alone.
  expect(await ask()).toBe(false);
  yes.click();
  expect(await first).toBe(true);
});

test("a double click that opens the question doesn't answer it", async () => {
  const { ask, yes, overlay, no } = openQuestion();
  const asked = ask();
  // With a detail of 2, the overlay's capturing listener stops the event before either answering
  // listener runs.
  for (const under of [yes, overlay])
    under.dispatchEvent(new MouseEvent("click", { detail: 2, bubbles: true }));
  expect(overlay.hidden).toBe(false);
  no.click();
  expect(await asked).toBe(false);
});
