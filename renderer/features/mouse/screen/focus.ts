/** Returns whether a control has the focus. A select's list box can have it instead of the select. */
export function hasFocus(control: Element): boolean {
  const { activeElement } = document;
  const listBox = control instanceof HTMLSelectElement ? control.nextElementSibling : null;
  return control === activeElement || listBox?.contains(activeElement) === true;
}
