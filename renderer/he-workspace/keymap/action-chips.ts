/**
 * Builds the groups of action buttons: each button passes its click event straight to `press`, and
 * a section puts the given buttons in a row under a heading, moving them from wherever they were.
 */
export function actionButton(label: string, press: () => unknown): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.textContent = label;
  button.addEventListener("click", press);
  return button;
}

/** Returns a group of the list of actions next to the keyboard. */
export function actionSection(title: string, buttons: readonly HTMLButtonElement[]): HTMLElement {
  const heading = document.createElement("h3");
  heading.textContent = title;
  const row = document.createElement("div");
  row.className = "action-chips";
  row.append(...buttons);
  const section = document.createElement("section");
  section.append(heading, row);
  return section;
}
