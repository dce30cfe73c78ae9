/*
 * Connects pages with the app's handlers inside one process. `invoke` calls the single handler of
 * a channel and returns its answer, while `receive` emits to any number of listeners and returns
 * nothing.
 */
import { EventEmitter } from "./events";

type Sender = { sender: unknown; senderFrame: { url: string } | null };

/** Replaces `electron.ipcMain`. All values are copied on the way. */
export class SimulatedIpc extends EventEmitter {
  readonly #handlers = new Map<string, (event: Sender, ...args: unknown[]) => unknown>();

  handle(channel: string, handler: (event: Sender, ...args: unknown[]) => unknown): void {
    if (this.#handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    }
    this.#handlers.set(channel, handler);
  }

  async invoke(from: Sender, channel: string, args: unknown[]): Promise<unknown> {
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      // Waits before copying, because a promise can't be cloned. Values that can't be cloned, such
      // as functions, throw here and are reported like a handler's error.
      return structuredClone(await handler(from, ...structuredClone(args)));
    } catch (error) {
      // The page gets only this text.
      throw new Error(`Error invoking remote method '${channel}': ${error}`);
    }
  }

  receive(from: Sender, channel: string, args: unknown[]): void {
    this.emit(channel, from, ...structuredClone(args));
  }
}
