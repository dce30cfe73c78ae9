/** Selects a number when the user clicks into its field, so that typing replaces it. A second click places the caret. */
export function bindNumberFields(): void {
  let focused: Element | null = null;
  document.addEventListener("pointerdown", () => {
    focused = document.activeElement;
  });
  document.addEventListener("click", ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === "number" && target !== focused) target.select();
  });
}
