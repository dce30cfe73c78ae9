/**
 * Asks a question that a dialog puts: its buttons answer it; a click beside it, Escape and the way back say no. False
 * when the question can't be put, or is being put already.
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
    // The second click of the double click that put the question doesn't answer it.
    const onClick = (event: MouseEvent) => event.detail > 1 && event.stopImmediatePropagation();
    overlay.addEventListener("click", onClick, { signal, capture: true });
    cancelButton.addEventListener("click", () => answer(false), { signal });
    confirmButton.addEventListener("click", () => answer(true), { signal });
    overlay.addEventListener("click", ({ target }) => target === overlay && answer(false), { signal });
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // What is open beneath the question stays open.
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
