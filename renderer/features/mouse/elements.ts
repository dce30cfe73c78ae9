import { setText } from "../../studio/core/texts";

/** Null too when the element is of another kind. */
export function element<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind | null {
  const found = document.getElementById(id);
  return found instanceof kind ? found : null;
}

/** One that a part can't do without. */
export function control<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const found = element(id, kind);
  if (!found) throw new Error(`The page has no ${kind.name} "${id}".`);
  return found;
}

/** Leaves the same text alone, which a screen reader would read out again. */
export function showText(place: string | Element | null, text: string): void {
  setText(typeof place === "string" ? document.getElementById(place) : place, text);
}
