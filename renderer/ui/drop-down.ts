/** Shows a list below its button. Returns the function that opens and closes it. */
export function createDropDown(root: HTMLElement, button: HTMLButtonElement): (open: boolean) => void {
  const isOpen = () => root.classList.contains("is-open");

  function setOpen(open: boolean): void {
    // Move the focus to the button, or it would be lost with the list.
    if (!open && isOpen() && root.contains(document.activeElement)) button.focus();
    root.classList.toggle("is-open", open);
    button.ariaExpanded = String(open);
  }

  button.addEventListener("click", () => setOpen(!isOpen()));
  document.addEventListener("click", (event) => {
    if (!event.composedPath().includes(root)) setOpen(false);
  });
  root.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || !isOpen()) return;
    event.stopPropagation();
    setOpen(false);
  });
  return setOpen;
}
