import type { HeProtocol, SdkDeviceIdentity } from "../sdk-types";
import { COMMAND, WRITE } from "./commands";
import { REPORT_BYTES, requestFrame } from "./frames";
import { type BoardLink, KeyboardGone } from "./link";

type Listener = (...values: never[]) => void;

/**
 * The manager's protocol object, which exists as long as the manager. The page may replace `sendCommand`,
 * `emit` and `once`, so always call them through the object.
 */
export class BoardProtocol implements HeProtocol {
  /** Listeners by event name, in order. */
  readonly eventListeners = new Map<string, Listener[]>();
  gamePadKeys: unknown[] = [];
  curDevice?: SdkDeviceIdentity;
  readonly #link: BoardLink;

  constructor(link: BoardLink) {
    this.#link = link;
  }

  on(name: string, handler: Listener): () => void {
    const listeners = this.eventListeners.get(name) ?? [];
    this.eventListeners.set(name, [...listeners, handler]);
    return () => this.#remove(name, handler);
  }

  once(name: string, handler: Listener): () => void {
    const remove = this.on(name, (...values) => {
      remove();
      handler(...values);
    });
    return remove;
  }

  /**
   * Calls the listeners. If one throws, the error is reported as uncaught, and neither the other listeners
   * nor the keyboard's session are affected.
   */
  emit(name: string, ...values: unknown[]): void {
    for (const listener of this.eventListeners.get(name) ?? []) {
      try {
        listener(...(values as never[]));
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  /** Sends `bytes`, a whole report, unchanged. Returns the data of the answer. */
  async sendCommand(
    command: number | string,
    subCommand: number | string,
    bytes?: Uint8Array,
  ): Promise<Uint8Array[]> {
    const [code, sub] =
      command === "SOCD" && subCommand === "set" ? [COMMAND.socd, WRITE] : [command, subCommand];
    if (typeof code !== "number" || typeof sub !== "number") {
      throw new TypeError(`There is no command "${command}" with "${subCommand}".`);
    }
    const frame = bytes ? new Uint8Array(REPORT_BYTES) : requestFrame({ command: code, sub });
    if (bytes) frame.set(bytes.subarray(0, REPORT_BYTES));
    return this.#link.turn("sendCommand", (board) => board.send(frame));
  }

  async setPerformanceValue(flags: number, sixKey: boolean): Promise<true> {
    await this.#link.turn("setPerformanceValue", (board) =>
      board.write(COMMAND.gameLock, WRITE, [flags, Number(sixKey)]),
    );
    return true;
  }

  /**
   * Changes the USB mode. The keyboard reconnects with a new identity, and may disconnect before its answer
   * arrives.
   */
  async setGamePadMode(mode: number): Promise<true> {
    await this.#link.turn("setGamePadMode", async (board) => {
      await board.write(COMMAND.usbMode, WRITE, [mode]).catch((error: unknown) => {
        if (!(error instanceof KeyboardGone)) throw error;
      });
    });
    return true;
  }

  async disconnect(): Promise<void> {
    await this.#link.close();
  }

  #remove(name: string, handler: Listener): void {
    const listeners = this.eventListeners.get(name) ?? [];
    const index = listeners.indexOf(handler);
    if (index >= 0) this.eventListeners.set(name, listeners.toSpliced(index, 1));
  }
}
