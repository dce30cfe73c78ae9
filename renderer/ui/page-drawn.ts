import { nextTask } from "../devices/hid/next-task";
import { pause } from "../devices/hid/pause";

/** Some windows aren't drawn although the browser reports them as visible. */
const LONGEST_WAIT_MS = 500;

/** Waits until the browser has drawn the page. A hidden page isn't drawn, so it doesn't wait. */
export async function pageDrawn(): Promise<void> {
  if (document.hidden) return;
  await Promise.race([new Promise(requestAnimationFrame), pause(LONGEST_WAIT_MS)]);
  // The browser draws a frame after its callbacks.
  await nextTask();
}
