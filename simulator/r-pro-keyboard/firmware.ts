/*
 * Simulates the R-Pro keyboards, by cable or through the receiver, including the installation of
 * new firmware. Settings reach FrameBoard through the "config" face, directly or by way of
 * #forward, which adds the limits of the radio link. Transfer reports arrive at the "service"
 * face, are assembled to frames and then answered by the running firmware or by the bootloader,
 * depending on whether #bootloader is set. Entering or leaving the bootloader replugs the device,
 * because faces() differs between the two states. A fault waits in #fault until an exchange it
 * concerns uses it up.
 */
import r87 from "../../renderer/public/data/layouts/OV87RPRO.json";
import r100 from "../../renderer/public/data/layouts/OV100RPRO.json";
import r61 from "../../renderer/public/data/layouts/VO61RPRO.json";
import type { RawLayout } from "../../renderer/registry/key-records";
import {
  OV_PRO_VENDOR_ID,
  OV_R_PRO_RECEIVER_PRODUCT_ID,
  OV87_R_PRO_LAYOUT,
  OV87_R_PRO_PRODUCT_ID,
  OV100_R_PRO_LAYOUT,
  OV100_R_PRO_PRODUCT_ID,
  VO61_R_PRO_LAYOUT,
  VO61_R_PRO_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Collection, Face, Firmware, Models, PlugOptions } from "../firmware";
import { noise } from "../key-slots";
import { functionBlock, type InfoFacts, infoBlock } from "../pro-keyboard/device-info";
import { configCollection, OWN_KEYS } from "../pro-keyboard/firmware";
import { FrameBoard } from "../pro-keyboard/frame-board";
import { Bootloader, FrameAssembly, REPORT_BYTES } from "./firmware-transfer";

interface RProModel {
  modelKey: string;
  name: string;
  productId: number;
  /** Product id during a firmware update. */
  bootProductId?: number;
  layout: RawLayout;
  info: Pick<InfoFacts, "productId" | "keyboardId" | "protocol" | "macros" | "brightness" | "accent">;
  blankMacros: Uint8Array;
}

const RECEIVER_SPACING = 19.5; // of the 20 ms, minus the possible error of the page's own clock
const CONNECTED = 4;
const TRANSFER_REPORT = 0x3f;
const NOTICE_REPORT = 5;

/**
 * The 63 bytes of a transfer report hold 6 leading bytes, up to 56 bytes of the frame and a check
 * byte.
 */
const serviceCollection: Collection = {
  usagePage: 0xff00,
  usage: 1,
  inputReports: [
    { reportId: TRANSFER_REPORT, bytes: REPORT_BYTES },
    { reportId: NOTICE_REPORT, bytes: 8 },
  ],
  outputReports: [{ reportId: TRANSFER_REPORT, bytes: REPORT_BYTES }],
};

/**
 * An R-Pro keyboard. With the `link` "receiver", it is connected through the 2.4 GHz receiver. With the
 * `firmware` "plain", its answers don't repeat the request. Faults: "link-down" interrupts the radio link for
 * one exchange. "refuse-transfer", "hasty-transfer" and "foreign-transfer" answer a part of new firmware with
 * an error, too early, or like a different command.
 */
class RProFirmware implements Firmware {
  readonly modelKey: string;
  readonly codes: string[];
  readonly faults = ["link-down", "refuse-transfer", "hasty-transfer", "foreign-transfer"];
  readonly #model: RProModel;
  readonly #board: Board;
  readonly #keyboard: FrameBoard;
  readonly #wireless: boolean;
  readonly #assembly = new FrameAssembly();
  #bootloader: Bootloader | null = null;
  #image: Uint8Array | null = null;
  #fault = "";
  #busy = false;

  constructor(board: Board, model: RProModel, { link, firmware }: PlugOptions) {
    const { info, layout, blankMacros } = model;
    this.modelKey = model.modelKey;
    this.codes = Object.keys(OWN_KEYS).filter((code) => info.accent || code !== "Fn+PageUp");
    this.#model = model;
    this.#board = board;
    this.#wireless = link === "receiver";
    // Five color banks take the commands 0x22 to 0x2b. A sixth would replace the macro commands
    // 0x2c and 0x2d in FrameBoard's table.
    this.#keyboard = new FrameBoard(board, {
      layout,
      info: infoBlock({ ...info, signature: [0xaa, 0xbb], firmware: [1, 4], speed: 4, colorBanks: 5 }),
      functions: functionBlock(info),
      functionBytes: 64,
      settling: 120,
      colorBanks: 5,
      blankMacros,
      resetting: 300,
      liveColors: 0x34,
      echoes: firmware !== "plain",
    });
  }

  /**
   * In the bootloader only the service face exists, under the boot product id. Otherwise there are
   * two faces, and behind the receiver both take its product id and name, so these don't tell the
   * model; the config reports then have 32 bytes instead of 64.
   */
  faces(): Face[] {
    const { name, productId, bootProductId = productId } = this.#model;
    const identity = { vendorId: OV_PRO_VENDOR_ID, productName: name };
    const service = { ...identity, id: "service", collections: [serviceCollection] };
    if (this.#bootloader) return [{ ...service, productId: bootProductId }];
    const shown = this.#wireless
      ? { ...identity, productId: OV_R_PRO_RECEIVER_PRODUCT_ID, productName: "Orvanta 2.4G Receiver" }
      : { ...identity, productId };
    const config = configCollection(this.#wireless ? 32 : 64);
    return [
      { ...service, ...shown },
      { ...shown, id: "config", collections: [config] },
    ];
  }

  output(face: string, _reportId: number, data: Uint8Array): void {
    if (face === "service") this.#takeTransfer(data);
    else if (this.#wireless) this.#forward(data);
    else {
      if (data.length !== 64) this.#board.violation(`A report of ${data.length} bytes`);
      this.#reply(this.#keyboard.answer(data));
    }
  }

  #reply(report: Uint8Array | null): void {
    if (report) this.#board.input("config", 0, report);
  }

  /**
   * Forwards a frame to the keyboard if it can be reached. The receiver itself answers requests about its
   * link.
   */
  #forward(data: Uint8Array): void {
    // A frame within 19.5 ms of the last accepted one is dropped without an answer. After a frame
    // at 0 ms, one at 10 ms is lost and one at 20 ms is accepted; the lost one doesn't extend the
    // wait.
    if (this.#busy) {
      this.#board.violation("A frame too soon after the previous one");
      return;
    }
    this.#busy = true;
    this.#board.after(RECEIVER_SPACING, () => {
      this.#busy = false;
    });
    // Taken before the command is looked at, so a status request uses up the fault just as a
    // settings frame does. The request is still answered, with 1 in byte 13 in place of 4; a
    // settings frame gets no answer.
    const down = this.#takeFault("link-down");
    if (data[1] === 0xd0) {
      const { productId } = this.#model;
      const status = noise(32);
      status.set([0xaa, 0xd0]);
      status.set([0xb0, 0x36, productId & 0xff, productId >> 8, down ? 1 : CONNECTED], 9);
      this.#reply(status);
    } else if (!down) this.#reply(this.#keyboard.answer(data));
  }

  #takeTransfer(report: Uint8Array): void {
    const frame = this.#assembly.take(report);
    // Until the frame is whole its command isn't passed on, so an early answer names 0xa1, the
    // command for an image block.
    const command = frame instanceof Uint8Array ? (frame[0] ?? 0) : 0xa1;
    if (typeof frame === "string") this.#board.violation(frame);
    if (this.#assembly.begun && this.#takeFault("hasty-transfer")) this.#acknowledge(0, command);
    if (!(frame instanceof Uint8Array)) return;
    // Either fault replaces the handling of the frame, so the bootloader doesn't see it. For 0xa1
    // the foreign answer names 0xa0, because only the lowest bit is flipped.
    if (this.#takeFault("foreign-transfer")) this.#acknowledge(0, command ^ 1);
    else if (this.#takeFault("refuse-transfer")) this.#acknowledge(7, command);
    else if (this.#bootloader) this.#install(this.#bootloader, frame);
    else if (command === 0xc0 && frame[3] === 100 && frame[4] === 0 && this.#model.bootProductId) {
      this.#acknowledge(0, command);
      this.#restart(new Bootloader());
    } else this.#acknowledge(1, command);
  }

  #install(bootloader: Bootloader, frame: Uint8Array): void {
    const [command = 0] = frame;
    const error = bootloader.run(frame);
    // Answers before the restart, while #bootloader still decides the form of the answer. Only an
    // accepted 0xa4 goes on, and Bootloader accepts it only with a complete image.
    this.#acknowledge(error, command);
    if (command !== 0xa4 || error !== 0) return;
    this.#image = bootloader.image;
    this.#restart(null);
  }

  /**
   * Answers a part of new firmware. The running firmware puts its answer in a frame; the bootloader doesn't.
   */
  #acknowledge(error: number, command: number): void {
    const report = noise(REPORT_BYTES);
    if (this.#bootloader) report.set([0xb0, error, command]);
    else {
      report[0] = 0xaa;
      report.set([0xb0, error, command], 6);
    }
    this.#board.input("service", TRANSFER_REPORT, report);
  }

  #restart(bootloader: Bootloader | null): void {
    // The delay leaves the answer time to go out before the device is replugged. The state changes
    // before replug(), so faces() then describes the new one.
    this.#board.after(5, () => {
      this.#bootloader = bootloader;
      this.#board.replug(200);
    });
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  memory(): object {
    return { ...this.#keyboard.memory(), image: this.#image };
  }

  restore({ image, ...memory }: ReturnType<FrameBoard["memory"]> & { image: Uint8Array | null }): void {
    this.#keyboard.restore(memory);
    this.#image = image;
  }

  press(code: string): void {
    OWN_KEYS[code]?.(this.#keyboard.functions);
    // Sent after the change, so a page that reads the settings on this notice finds the new ones.
    this.#board.input("service", NOTICE_REPORT, Uint8Array.of(1, 0xaa, 0x55, 0, 0, 0, 0, 0));
  }

  fault(name: string): void {
    this.#fault = name;
  }

  #takeFault(name: string): boolean {
    const due = this.#fault === name;
    // A fault strikes once. fault() keeps a single name, so a later one replaces one still
    // waiting.
    if (due) this.#fault = "";
    return due;
  }
}

/** Returns factory memory, which has one value up to a certain length, and another one after it. */
function blank(length: number, head: number, headBytes: number, tail: number): Uint8Array {
  // Fills everything with the tail and then overwrites the start: blank(2048, 0xff, 16, 0x00)
  // gives 0xff in bytes 0 to 15 and 0 after them. With headBytes 0, the tail fills it all.
  return new Uint8Array(length).fill(tail).fill(head, 0, headBytes);
}

function rProModel(model: RProModel): Models {
  return {
    [model.modelKey]: {
      name: model.name,
      create: (board, options) => new RProFirmware(board, model, options),
      ...(model.bootProductId && { variants: { "2.4 GHz": { link: "receiver" } } }),
    },
  };
}

/**
 * The length of blankMacros is macros times 256: 12 gives 3072 and 8 gives 2048. Keep the two in
 * step when adding a model.
 */
export const R_PRO_KEYBOARDS: Models = {
  ...rProModel({
    modelKey: VO61_R_PRO_LAYOUT,
    name: "VO61R Pro",
    productId: VO61_R_PRO_PRODUCT_ID,
    layout: r61 as unknown as RawLayout,
    info: { productId: OV_PRO_VENDOR_ID, keyboardId: 11, protocol: 2, macros: 12, brightness: 120 },
    blankMacros: blank(3072, 0x00, 256, 0xff),
  }),
  ...rProModel({
    modelKey: OV87_R_PRO_LAYOUT,
    name: "OV87R Pro",
    productId: OV87_R_PRO_PRODUCT_ID,
    bootProductId: 0x33ff,
    layout: r87 as unknown as RawLayout,
    info: {
      productId: OV87_R_PRO_PRODUCT_ID,
      protocol: 2,
      macros: 8,
      brightness: 160,
      accent: { brightness: 160, speed: 4 },
    },
    blankMacros: blank(2048, 0xff, 16, 0x00),
  }),
  ...rProModel({
    modelKey: OV100_R_PRO_LAYOUT,
    name: "OV100R Pro",
    productId: OV100_R_PRO_PRODUCT_ID,
    bootProductId: 0x55ff,
    layout: r100 as unknown as RawLayout,
    info: { productId: OV100_R_PRO_PRODUCT_ID, protocol: 3, macros: 8, brightness: 180 },
    blankMacros: blank(2048, 0xff, 0, 0xff),
  }),
};
