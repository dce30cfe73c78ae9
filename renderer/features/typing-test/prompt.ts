import { span } from "../../ui/span";
import type { TypingTestContext } from "./context";

/** The text to type. Three lines of it show, and follow the caret. */
export function createPrompt({ typing, dom }: TypingTestContext): () => void {
  const view = dom.typingText;
  let letters: HTMLElement[] = [];
  let shown = "";
  let caret = 0;

  function showTarget(): void {
    if (typing.target === shown) return;
    // A text that goes on keeps what stands there.
    const goesOn = shown !== "" && typing.target.startsWith(shown);
    if (!goesOn) {
      view.replaceChildren();
      letters = [];
    }
    // Each word is laid out by itself, or every key would lay out thousands of letters.
    for (const word of typing.target.slice(goesOn ? shown.length : 0).split(/(?= )|(?<= )/)) {
      const isSpace = word === " ";
      const more = [...word].map((letter) => span(isSpace ? "typing-char is-space" : "typing-char", letter));
      letters.push(...more);
      view.append(...(isSpace ? more : [span("typing-word", ...more)]));
    }
    shown = typing.target;
  }

  /** Only the letters between the caret's last place and the new one have changed. */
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

  /** The line that is typed on is the middle one, as soon as there is one above it. */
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
