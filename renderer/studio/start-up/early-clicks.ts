/** Holds back clicks on buttons until the returned function is called, which repeats the last one. */
export function holdEarlyClicks(): () => void {
  let clicked: HTMLButtonElement | null = null;

  function hold(event: MouseEvent): void {
    const button = event.target instanceof Element && event.target.closest("button");
    if (!button) return;
    clicked = button;
    event.stopImmediatePropagation();
  }

  addEventListener("click", hold, true);
  return () => {
    removeEventListener("click", hold, true);
    clicked?.click();
  };
}
