import { ListenerSet } from "../hid/listeners";
import type { MouseEvent, MouseListener } from "./mouse-session";

export class MouseListeners extends ListenerSet<MouseEvent> {
  /** Gives the function that removes the listener. What is no function is left out. */
  subscribe(listener: unknown): () => void {
    return typeof listener === "function" ? this.add(listener as MouseListener) : () => {};
  }
}
