import { setText } from "../../core/texts";

/** Returns an element, or null if it is missing or of another kind. */
export function element<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind | null {
  const found = document.getElementById(id);
  return found instanceof kind ? found : null;
}

/** Returns an element that a part needs. Throws if it is missing. */
export function control<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const found = element(id, kind);
  if (!found) throw new Error(`The page has no ${kind.name} "${id}".`);
  return found;
}

/** Sets a text if it has changed. Setting the same text would make screen readers repeat it. */
export function showText(place: string | Element | null, text: string): void {
  setText(typeof place === "string" ? document.getElementById(place) : place, text);
}
