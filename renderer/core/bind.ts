import type { ActivityLog } from "./activity-log";
import { errorMessage } from "./texts";

/** A target, an event and the action for it. Missing elements are skipped. */
export type Binding = readonly [
  target: EventTarget | null | undefined,
  event: string,
  // biome-ignore lint/suspicious/noExplicitAny: the type depends on the event's name.
  action: (event: any) => unknown,
];

/** Adds the listeners. Errors of actions are logged, so that the user sees them. */
export function bindAll(
  { page }: { readonly page: { readonly core: Pick<ActivityLog, "log"> } },
  bindings: readonly Binding[],
  options?: AddEventListenerOptions,
): void {
  for (const [target, event, action] of bindings) {
    const listener = async (value: Event) => {
      try {
        await action(value);
      } catch (error) {
        page.core.log("Action failed", errorMessage(error));
      }
    };
    target?.addEventListener(event, listener, options);
  }
}

/** Returns true if the event passed through a matching element, even if a listener has removed it since. */
export function cameThrough(event: Event, selector: string): boolean {
  return event.composedPath().some((node) => node instanceof Element && node.matches(selector));
}

/** Closes a dialog when the user clicks next to it. */
export function onBackdrop(overlay: HTMLElement | null, close: () => unknown): Binding {
  return [overlay, "click", ({ target }: MouseEvent) => target === overlay && close()];
}
