/**
 * Has a button ask before it acts: the first click puts a question in place of its label, the second one says yes.
 * Returns whether this click does. The question goes when the user goes on to something else.
 */
export function isSecondClick(button: HTMLButtonElement, question: string, { detail }: UIEvent): boolean {
  const label = button.querySelector("span") ?? button;
  const end = () => {
    if (button.dataset.label !== undefined) label.textContent = button.dataset.label;
    delete button.dataset.label;
  };
  if (button.dataset.label === undefined) {
    button.dataset.label = label.textContent ?? "";
    label.textContent = question;
    button.addEventListener("blur", end, { once: true });
    return false;
  }
  // The second half of a double click is no answer.
  if (detail > 1) return false;
  end();
  return true;
}
