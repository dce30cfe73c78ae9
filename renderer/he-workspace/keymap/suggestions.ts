import { span } from "../../ui/span";

export interface Suggestion {
  readonly id: string;
  readonly label: string;
  /** Where the action belongs */
  readonly place: string;
  /** What a click does, unless the keys have the action already. */
  readonly offer: string;
  readonly isCurrent: boolean;
  /** Enter takes this one. */
  readonly isMarked: boolean;
}

/** An action in the list of a search box, which keeps the focus. */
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
