/**
 * Makes a button ask before it acts. The first click replaces its label with a question. Returns true for the
 * second click, which confirms. The label returns when the button loses the focus.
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
  // The second half of a double click doesn't confirm.
  if (detail > 1) return false;
  end();
  return true;
}
