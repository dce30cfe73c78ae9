import type { Studio } from "./page";
import { errorMessage } from "./texts";

/** An absent element has no listener. */
export type Binding = readonly [
  target: EventTarget | null | undefined,
  event: string,
  // biome-ignore lint/suspicious/noExplicitAny: the event's name decides its type, which a table can't tell.
  action: (event: any) => unknown,
];

/** What goes wrong in an action that nobody waits for still reaches the person. */
export function bindAll(
  { page }: Studio,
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

/** Whether the event came through such an element, also when a listener has redrawn it since. */
export function cameThrough(event: Event, selector: string): boolean {
  return event.composedPath().some((node) => node instanceof Element && node.matches(selector));
}

/** A click beside the dialog closes it. */
export function onBackdrop(overlay: HTMLElement | null, close: () => unknown): Binding {
  return [overlay, "click", ({ target }: MouseEvent) => target === overlay && close()];
}
