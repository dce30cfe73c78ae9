/**
 * Clicks a button that shows feedback, as a user does. Returns true if the action succeeded, and false if it
 * failed or the button is missing or disabled.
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
