import { HeldDevice } from "./hid/held-device";
import { type AwaitedReply, ReplySlot } from "./hid/reply-slot";
import { SerialQueue } from "./hid/serial-queue";

interface PortOwner {
  /** Names the keyboard in errors. */
  deviceLabel(): string;
  report(bytes: Uint8Array): void;
  removed(): void;
}

/** The way to one keyboard: its open device, whose commands and edits wait for their turn. */
export class KeyboardPort {
  /** A command with its reply at a time. */
  readonly commands = new SerialQueue();
  /** An edit of several commands at a time, so that none undoes another. */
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

  /** The open device, or an error in words for the person. */
  connected(): HIDDevice {
    if (!this.device?.opened) throw this.#error("is not connected");
    return this.device;
  }

  /** Sends a report and gives what the reply judged as its answer holds. */
  async ask<Answer>(report: BufferSource, reply: AwaitedReply<Uint8Array, Answer>): Promise<Answer> {
    const device = this.connected();
    return this.replies.ask(reply, () =>
      device.sendReport(0, report).catch((error) => {
        throw device.opened ? error : this.#error("disconnected");
      }),
    );
  }

  /** Forgets a device that has left. */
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
