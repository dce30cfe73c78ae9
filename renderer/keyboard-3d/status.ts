import type { ViewerState } from "./viewer-state";

export const WEBGL_UNAVAILABLE_MESSAGE =
  "3D preview isn't available on this computer. All settings still work.";
export const LAYOUT_UNAVAILABLE_MESSAGE = "3D view is not available for this layout";

/** Shows a message, or hides the line if the message is empty. */
export function setStatus({ statusElement }: ViewerState, message: string): void {
  if (!statusElement) return;
  statusElement.textContent = message;
  statusElement.hidden = !message;
  statusElement.classList.toggle("is-loading", message.startsWith("Loading"));
}

export function setRenderReady({ container }: ViewerState, ready: boolean): void {
  container.classList.toggle("is-render-ready", ready);
}

/** Hides the legends while keycaps are falling. */
export function setIntroPresentationActive({ container }: ViewerState, active: boolean): void {
  container.classList.toggle("is-intro-active", active);
}
