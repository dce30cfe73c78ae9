/** Scrolls a section into view when the user opens it at the end of a low panel. */
export function bindDrawers(): void {
  const show = ({ target }: Event) => {
    if (target instanceof HTMLDetailsElement && target.open) target.scrollIntoView({ block: "nearest" });
  };
  document.addEventListener("toggle", show, { capture: true });
}
