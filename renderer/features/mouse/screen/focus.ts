/** A select's list box has the focus in its place. */
export function hasFocus(control: Element): boolean {
  const { activeElement } = document;
  const listBox = control instanceof HTMLSelectElement ? control.nextElementSibling : null;
  return control === activeElement || listBox?.contains(activeElement) === true;
}
