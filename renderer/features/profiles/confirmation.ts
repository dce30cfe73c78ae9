/**
 * Shows a dialog with a question and returns the answer. A click next to it, Escape and going back mean no.
 * Returns false if the question can't be asked or is already open.
 */
export async function showProfileActionConfirmation(
  overlay: HTMLElement | null,
  cancelButton: HTMLElement | null,
  confirmButton: HTMLElement | null,
): Promise<boolean> {
  if (!overlay?.hidden || !cancelButton || !confirmButton) return false;
  const before = document.activeElement;
  const asking = new AbortController();
  const { signal } = asking;
  overlay.hidden = false;
  requestAnimationFrame(() => cancelButton.focus({ preventScroll: true }));

  const confirmed = await new Promise<boolean>((answer) => {
    // The second half of the double click that opened the question doesn't answer it.
    const onClick = (event: MouseEvent) => event.detail > 1 && event.stopImmediatePropagation();
    overlay.addEventListener("click", onClick, { signal, capture: true });
    cancelButton.addEventListener("click", () => answer(false), { signal });
    confirmButton.addEventListener("click", () => answer(true), { signal });
    overlay.addEventListener("click", ({ target }) => target === overlay && answer(false), { signal });
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // Keep the dialog under the question open.
      event.stopPropagation();
      answer(false);
    };
    window.addEventListener("keydown", onKey, { signal, capture: true });
    window.addEventListener("popstate", () => answer(false), { signal });
  });

  asking.abort();
  overlay.hidden = true;
  if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  return confirmed;
}
