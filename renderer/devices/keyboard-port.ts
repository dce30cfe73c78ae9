import { HeldDevice } from "./hid/held-device";
import { type AwaitedReply, ReplySlot } from "./hid/reply-slot";
import { SerialQueue } from "./hid/serial-queue";

interface PortOwner {
  /** Returns the keyboard's name for errors. */
  deviceLabel(): string;
  report(bytes: Uint8Array): void;
  removed(): void;
}

/** The connection to one keyboard: its open device, and queues for commands and edits. */
export class KeyboardPort {
  /** Runs one command with its reply at a time. */
  readonly commands = new SerialQueue();
  /** Runs one edit of several commands at a time, so that edits don't undo each other. */
  readonly edits = new SerialQueue();
  readonly replies = new ReplySlot();
  readonly #owner: PortOwner;
  readonly #held = new HeldDevice();

  constructor(owner: PortOwner) {
    this.#owner = owner;
  }

  get device(): HIDDevice | null {
    return this.#held.device;
  }

  open(device: HIDDevice): Promise<void> {
    return this.#held.open(navigator.hid, device, {
      report: ({ bytes }) => this.#owner.report(bytes),
      removed: () => {
        this.replies.cancel(this.#error("disconnected"));
        this.#owner.removed();
      },
    });
  }

  /** Returns the open device. Otherwise throws an error that can be shown to the user. */
  connected(): HIDDevice {
    if (!this.device?.opened) throw this.#error("is not connected");
    return this.device;
  }

  /** Sends a report and returns the answer that `reply` finds. */
  async ask<Answer>(report: BufferSource, reply: AwaitedReply<Uint8Array, Answer>): Promise<Answer> {
    const device = this.connected();
    return this.replies.ask(reply, () =>
      device.sendReport(0, report).catch((error) => {
        throw device.opened ? error : this.#error("disconnected");
      }),
    );
  }

  /** Releases a device that was disconnected. */
  release(): void {
    this.#held.release();
  }

  async close(): Promise<void> {
    const device = this.#held.release();
    this.replies.cancel(this.#error("connection closed"));
    if (device?.opened) await device.close();
  }

  #error(what: string): Error {
    return new Error(`${this.#owner.deviceLabel()} ${what}.`);
  }
}
