import { ListenerSet } from "../hid/listeners";
import type { MouseEvent, MouseListener } from "./mouse-session";

export class MouseListeners extends ListenerSet<MouseEvent> {
  /** Adds a listener and returns the function that removes it. Ignores anything that isn't a function. */
  subscribe(listener: unknown): () => void {
    return typeof listener === "function" ? this.add(listener as MouseListener) : () => {};
  }
}
