import type { Studio } from "./page";
import { errorMessage } from "./texts";

const DONE_MS = 900;

export interface ButtonFeedback {
  /**
   * Runs a one-shot action. The button shows that it is busy, then briefly that it is done. `sync` then enables or
   * disables it as usual. Returns false if the action failed or the button wasn't available.
   */
  runButtonFeedback(
    /** The button, or the label that a file input is hidden behind. */
    button: HTMLButtonElement | HTMLLabelElement | null,
    task: () => unknown,
    sync?: () => void,
  ): Promise<boolean>;
  /** Returns true while the button shows feedback. Don't redraw it during that time. */
  buttonFeedbackActive(button: Element): boolean;
  clearButtonFeedback(button: Element | null): void;
}

export function createButtonFeedback({ page }: Studio): ButtonFeedback {
  const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

  function buttonFeedbackActive(button: Element): boolean {
    return button.classList.contains("is-busy") || button.classList.contains("is-done");
  }

  function clearButtonFeedback(button: Element | null): void {
    if (!button) return;
    clearTimeout(timers.get(button));
    timers.delete(button);
    button.classList.remove("is-busy", "is-done");
    button.removeAttribute("aria-busy");
  }

  return {
    buttonFeedbackActive,
    clearButtonFeedback,

    async runButtonFeedback(button, task, sync) {
      if (!button) return Boolean(await task());
      const control = (button instanceof HTMLLabelElement ? button.control : button) as HTMLButtonElement;
      if (control.disabled && !buttonFeedbackActive(button)) return false;
      const refocus = keepFocus(control);
      const settle = () => {
        refocus();
        sync?.();
      };
      clearButtonFeedback(button);
      button.classList.add("is-busy");
      button.setAttribute("aria-busy", "true");
      control.disabled = true;

      let succeeded = false;
      try {
        succeeded = Boolean(await task());
      } catch (error) {
        page.core.log("Action failed", errorMessage(error));
      }

      button.classList.remove("is-busy");
      button.removeAttribute("aria-busy");
      if (!succeeded) {
        settle();
        return false;
      }
      button.classList.add("is-done");
      timers.set(
        button,
        setTimeout(() => {
          clearButtonFeedback(button);
          settle();
        }, DONE_MS),
      );
      return true;
    },
  };
}

/**
 * Returns a function that enables the control again and restores its focus. Disabling a control drops the focus, so
 * keyboard users would lose their place.
 */
export function keepFocus(control: HTMLButtonElement | HTMLInputElement): () => void {
  const focused = document.activeElement === control;
  return () => {
    if (!focused || document.activeElement !== document.body) return;
    control.disabled = false;
    control.focus({ preventScroll: true });
  };
}

/** Shows a connect button as working. The style sheet replaces its caption with the label. */
export function setButtonLoading(button: HTMLElement | null, loading: boolean, label = "Checking"): void {
  if (!button) return;
  button.classList.toggle("is-loading", loading);
  button.toggleAttribute("aria-busy", loading);
  if (loading) button.dataset.busyLabel = label;
  else delete button.dataset.busyLabel;
}
