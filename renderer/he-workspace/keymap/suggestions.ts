import { span } from "../../ui/span";

export interface Suggestion {
  readonly id: string;
  readonly label: string;
  /** The action's group. */
  readonly place: string;
  /** Says what a click does, unless the keys already have the action. */
  readonly offer: string;
  readonly isCurrent: boolean;
  /** True for the action that Enter chooses. */
  readonly isMarked: boolean;
}

/** Returns an action for the list of a search box. The box keeps the focus. */
export function suggestionButton(suggestion: Suggestion): HTMLButtonElement {
  const { id, label, place, offer, isCurrent, isMarked } = suggestion;
  const button = document.createElement("button");
  button.type = "button";
  button.role = "option";
  button.id = id;
  button.tabIndex = -1;
  button.ariaSelected = String(isMarked);
  const name = document.createElement("b");
  name.textContent = label;
  const note = document.createElement("em");
  note.className = isCurrent ? "is-current" : "";
  note.textContent = isCurrent ? "Current" : offer;
  button.append(name, span("", place), note);
  return button;
}

export function noSuggestions(advice: string): HTMLElement {
  const note = document.createElement("p");
  const title = document.createElement("strong");
  title.textContent = "No matching actions";
  note.append(title, advice);
  return note;
}
