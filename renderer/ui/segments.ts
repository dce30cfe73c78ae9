/**
 * Shows a group of buttons and marks the chosen one; -1 marks none. The buttons are created once, so that
 * they keep the focus.
 */
export function showSegments(
  group: HTMLElement,
  labels: readonly string[],
  chosen: number,
  choose: (place: number) => unknown,
): void {
  if (group.childElementCount === 0) {
    const buttons = labels.map((label, place) => {
      const button = document.createElement("button");
      button.type = "button";
      button.className = "poll-choice";
      button.textContent = label;
      button.addEventListener("click", () => choose(place));
      return button;
    });
    group.append(...buttons);
  }
  for (const [place, button] of [...group.querySelectorAll("button")].entries()) {
    button.classList.toggle("is-active", place === chosen);
    button.ariaPressed = String(place === chosen);
  }
}
