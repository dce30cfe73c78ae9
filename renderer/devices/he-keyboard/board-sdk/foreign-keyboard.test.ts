/*
 * Checks how the SDK treats a keyboard that supports only the commands shared by its family. A
 * fake HID device logs each request and answers through its listeners, and a fresh manager opens a
 * fresh device before each test. The first test expects open commands to be rejected before they
 * are sent; the second expects family commands to get through and be answered.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { HIDManager } from "./manager";
import { Key } from "./values";

/**
 * A keyboard with the supplier's own firmware, as far as its commands are known. It notifies its listeners of
 * a report one after another, and lets code that awaits a promise run in between, as browsers do.
 */
class ForeignKeyboard {
  opened = false;
  readonly vendorId = 0x2e3c;
  readonly productId = 0xc365;
  readonly productName = "VO61HE";
  readonly received: string[] = [];
  #listeners: ((event: unknown) => void)[] = [];

  async open() {
    this.opened = true;
  }

  addEventListener(_type: string, listener: (event: unknown) => void) {
    this.#listeners.push(listener);
  }

  removeEventListener(_type: string, listener: (event: unknown) => void) {
    this.#listeners = this.#listeners.filter((other) => other !== listener);
  }

  async sendReport(_id: number, request: Uint8Array) {
    // The log shows command and sub-command in hex and the low byte of the page in decimal: 0x18,
    // 0x02, page 9 becomes "18/2/9".
    const [command = 0, sub = 0, , page = 0] = request;
    this.received.push(`${command.toString(16)}/${sub.toString(16)}/${page}`);
    // The link looks for its marker at the start of the second text. This one doesn't match, so
    // the keyboard counts as one without open commands.
    const texts = ["VO61HE,US,HE,A,VO61USQMJDLHEARGB,3.22.03", "batch 7, line 2"];
    const answers: Record<number, number[][]> = {
      1: [[1, ...Array(11).fill(0), 0x80, 0xff, 0xff, 0b0100, 0, 1]],
      13: texts.map((text) => [...Buffer.from(text)]),
      24: sub < 0x80 ? [[]] : Array.from({ length: 10 }, (_, each) => Array(each === 9 ? 24 : 56).fill(0)),
      36: [[]],
    };
    for (const [index, data] of (answers[command] ?? []).entries()) {
      const report = new Uint8Array(63);
      // A write gets its own page number back, because answerTo ignores answers for other pages.
      // Reads and the product command number their pages from 0.
      report.set([command, sub, 0, sub < 0x80 && command !== 13 ? page : index, data.length, ...data]);
      await this.#notify(report);
    }
  }

  async #notify(report: Uint8Array) {
    for (const listener of [...this.#listeners]) {
      // Skips a listener that was removed while promises ran after an earlier one.
      if (this.#listeners.includes(listener)) listener({ reportId: 1, data: new DataView(report.buffer) });
      for (let turn = 0; turn < 30; turn += 1) await Promise.resolve();
    }
  }
}

let keyboard: ForeignKeyboard;
let manager: HIDManager;

beforeEach(async () => {
  // BoardLink passes navigator.hid to followDevice when it opens a device, so the stub must come
  // first.
  vi.stubGlobal("navigator", { hid: new EventTarget() });
  keyboard = new ForeignKeyboard();
  manager = new HIDManager();
  await manager.openDevice(keyboard as unknown as HIDDevice);
});

test("it never gets a command that it may not know", async () => {
  const open: (() => Promise<unknown>)[] = [
    () => manager.readTriggerData([new Key()]),
    () => manager.resetKeyboard(),
    () => manager.setCustomLighting([]),
    () => manager.initSocdData(),
    () => manager.setComboKey({ keyIndex: 5, keys: [new Key(), new Key()], layer: "fn" }),
    () => manager.exportProfile({}),
    () => manager.hidProtocol.setGamePadMode(1),
    () => manager.hidProtocol.sendCommand(0x02, 0x00, Uint8Array.of(0x02)),
  ];
  for (const call of open)
    await expect(call()).rejects.toThrow("This keyboard needs the supplier's SDK module.");
  // The product request is how the link learns what the keyboard supports, so it alone may appear.
  expect(new Set(keyboard.received)).toEqual(new Set(["d/0/0"]));
});

test("the commands of its family work, and only known facts are reported", async () => {
  // The first text splits at its commas into six entries; the second must add none.
  expect((await manager.initData()).infos.slice(4)).toEqual(["VO61USQMJDLHEARGB", "3.22.03"]);
  expect(await manager.initInfo()).toEqual({
    lockKeyEnable: true,
    isAllAnd6KeySwitch: true,
    is6KeyMode: true,
    lockWin: false,
    lockShiftTab: false,
    lockAltF4: true,
    lockAltTab: false,
  });
  const page = Uint8Array.of(0x18, 0x02, 0, 9, 24);
  await manager.hidProtocol.sendCommand(0x18, 0x02, page);
  await manager.hidProtocol.sendCommand("SOCD", "set", Uint8Array.of(0x24, 0, 0, 1, 40));
  expect(keyboard.received.slice(-2)).toEqual(["18/2/9", "24/0/1"]);
});
