/**
 * Clicks a button that tells how it goes, as a user does. Returns whether it succeeded; false for a button that is
 * missing or disabled.
 */
export function press(button: HTMLButtonElement | null): Promise<boolean> {
  return new Promise((resolve) => {
    if (!button || button.disabled) return resolve(false);
    const follow = () => {
      if (button.classList.contains("is-busy")) return;
      observer.disconnect();
      resolve(button.classList.contains("is-done"));
    };
    const observer = new MutationObserver(follow);
    observer.observe(button, { attributeFilter: ["class"] });
    button.click();
    follow();
  });
}
