/** What is opened at the end of a low panel comes into sight. */
export function bindDrawers(): void {
  const show = ({ target }: Event) => {
    if (target instanceof HTMLDetailsElement && target.open) target.scrollIntoView({ block: "nearest" });
  };
  document.addEventListener("toggle", show, { capture: true });
}
