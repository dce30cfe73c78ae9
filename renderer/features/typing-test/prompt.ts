import { span } from "../../ui/span";
import type { TypingTestContext } from "./context";

/** Shows the text to type. Three lines are visible and follow the caret. */
export function createPrompt({ typing, dom }: TypingTestContext): () => void {
  const view = dom.typingText;
  let letters: HTMLElement[] = [];
  let shown = "";
  let caret = 0;

  function showTarget(): void {
    if (typing.target === shown) return;
    // If the text only got longer, keep the existing letters.
    const goesOn = shown !== "" && typing.target.startsWith(shown);
    if (!goesOn) {
      view.replaceChildren();
      letters = [];
    }
    // Lay out each word separately. Otherwise every key press would lay out thousands of letters.
    const added = typing.target.slice(goesOn ? shown.length : 0);
    for (const [place, word] of added.split(/(?= )|(?<= )/).entries()) {
      const isSpace = word === " ";
      const more = [...word].map((letter) => span(isSpace ? "typing-char is-space" : "typing-char", letter));
      letters.push(...more);
      const last = view.lastElementChild;
      const continuesWord = place === 0 && !isSpace && last?.classList.contains("typing-word");
      if (continuesWord) last?.append(...more);
      else view.append(...(isSpace ? more : [span("typing-word", ...more)]));
    }
    shown = typing.target;
  }

  /** Updates only the letters between the old and the new position of the caret. */
  function showTyped(): void {
    const typed = [...typing.typed];
    const from = Math.min(caret, typed.length);
    const to = Math.max(caret, typed.length) + 1;
    caret = typed.length;
    for (const [step, element] of letters.slice(from, to).entries()) {
      const place = from + step;
      const letter = element.textContent;
      element.classList.toggle("is-correct", place < caret && typed[place] === letter);
      element.classList.toggle("is-wrong", place < caret && typed[place] !== letter);
      element.classList.toggle("is-current", place === caret && typing.status !== "finished");
    }
  }

  /** Keeps the current line in the middle, once there is a line above it. */
  function followCaret(): void {
    const current = typing.status === "running" && letters[caret];
    const lineHeight = Number.parseFloat(getComputedStyle(view).lineHeight);
    view.scrollTop = current ? (Math.floor(current.offsetTop / lineHeight) - 1) * lineHeight : 0;
  }

  new ResizeObserver(followCaret).observe(view);
  return () => {
    showTarget();
    showTyped();
    followCaret();
  };
}
