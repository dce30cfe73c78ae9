/** Returns a `span`. Strings are added as text, never as markup. */
export function span(className: string, ...content: (Node | string)[]): HTMLSpanElement {
  const element = document.createElement("span");
  element.className = className;
  element.append(...content);
  return element;
}
