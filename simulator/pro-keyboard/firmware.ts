/*
 * Simulates the PRO keyboards as models that a bench can plug in. A report from the page enters
 * output(), FrameBoard interprets it and keeps the settings, and its reply goes back through the
 * board's input(). The shortcuts change the same function block that FrameBoard reads from, so a
 * page that reads the block afterwards sees their effect. The configuration collection and the
 * shortcuts are also exported for related boards.
 */
import pro75 from "../../renderer/public/data/layouts/OV75PROV2.json";
import factory61 from "../../renderer/public/data/layouts/VO61PROFACTORY.json";
import type { RawLayout } from "../../renderer/registry/key-records";
import {
  OV_PRO_CONFIG_USAGE,
  OV_PRO_CONFIG_USAGE_PAGE,
  OV_PRO_VENDOR_ID,
  OV75_PRO_V2_LAYOUT,
  OV75_PRO_V2_PRODUCT_ID,
  VO61_PRO_FACTORY_LAYOUT,
  VO61_PRO_FACTORY_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Collection, Face, Firmware, Models } from "../firmware";
import { functionBlock, infoBlock } from "./device-info";
import { FrameBoard } from "./frame-board";

/** Returns the collection for these boards' settings. */
export function configCollection(bytes: number): Collection {
  const reports = [{ reportId: 0, bytes }];
  return {
    usagePage: OV_PRO_CONFIG_USAGE_PAGE,
    usage: OV_PRO_CONFIG_USAGE,
    inputReports: reports,
    outputReports: reports,
  };
}

/** Shortcuts on the board itself, and how they change its function block. */
export const OWN_KEYS: Readonly<Record<string, (block: Uint8Array) => void>> = {
  "Fn+ArrowUp": (block) => {
    // Lowers the brightness by 10 but not below 1: a board that starts at 85 goes to 75, and at
    // last from 5 to 1.
    block[3] = Math.max(1, (block[3] ?? 0) - 10);
  },
  "Fn+KeyS": (block) => {
    block[39] = 1;
  },
  "Fn+MetaLeft": (block) => {
    block[40] = block[40] ? 0 : 1;
  },
  "Fn+PageUp": (block) => {
    // Steps through 0 to 4 and starts over: the factory value 1 becomes 2, and 4 becomes 0.
    block[12] = ((block[12] ?? 0) + 1) % 5;
  },
};

interface ProModel {
  modelKey: string;
  name: string;
  productId: number;
  layout: RawLayout;
}

/**
 * A PRO keyboard. With the `firmware` "first", it uses the first version of the protocol; with "plain", its
 * answers don't repeat the request.
 */
class ProFirmware implements Firmware {
  readonly modelKey: string;
  readonly codes = Object.keys(OWN_KEYS);
  readonly #model: ProModel;
  readonly #board: Board;
  readonly #keyboard: FrameBoard;

  /**
   * Only "first" selects protocol 1, which has a shorter readable function block and another
   * command for the live colors. Other texts, "plain" included, give protocol 2. The brightness 85
   * is both the reported value and the factory setting, so the lights start at full level.
   */
  constructor(board: Board, model: ProModel, firmware = "") {
    const protocol = firmware === "first" ? 1 : 2;
    const accent = { brightness: 85, speed: 4 };
    const facts = { brightness: 85, speed: 4, accent };
    this.modelKey = model.modelKey;
    this.#model = model;
    this.#board = board;
    this.#keyboard = new FrameBoard(board, {
      layout: model.layout,
      info: infoBlock({ ...facts, productId: model.productId, firmware: [1, 1], protocol, macros: 8 }),
      functions: functionBlock(facts),
      functionBytes: protocol === 1 ? 47 : 59,
      settling: 20,
      colorBanks: 1,
      blankMacros: new Uint8Array(1096).fill(0xff),
      resetting: 20,
      liveColors: protocol === 1 ? 0x36 : 0x34,
      echoes: firmware !== "plain",
    });
  }

  faces(): Face[] {
    const { productId, name } = this.#model;
    return [
      {
        id: "config",
        vendorId: OV_PRO_VENDOR_ID,
        productId,
        productName: name,
        collections: [configCollection(64)],
      },
    ];
  }

  output(face: string, _reportId: number, data: Uint8Array): void {
    // A wrong length is reported, but the frame is still answered. Data that isn't a frame gives
    // null and no reply.
    if (data.length !== 64) this.#board.violation(`A report of ${data.length} bytes`);
    const reply = this.#keyboard.answer(data);
    if (reply) this.#board.input(face, 0, reply);
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  memory(): object {
    return this.#keyboard.memory();
  }

  restore(memory: ReturnType<FrameBoard["memory"]>): void {
    this.#keyboard.restore(memory);
  }

  press(code: string): void {
    OWN_KEYS[code]?.(this.#keyboard.functions);
  }
}

/**
 * Wraps one model in an object under its key, so that the spreads below can merge them; a repeated
 * key would replace the earlier model.
 */
function proModel(model: ProModel): Models {
  return {
    [model.modelKey]: {
      name: model.name,
      create: (board, { firmware }) => new ProFirmware(board, model, firmware),
      variants: { "first firmware": { firmware: "first" } },
    },
  };
}

export const PRO_KEYBOARDS: Models = {
  ...proModel({
    modelKey: OV75_PRO_V2_LAYOUT,
    name: "OV75 Pro V2",
    productId: OV75_PRO_V2_PRODUCT_ID,
    layout: pro75 as unknown as RawLayout,
  }),
  ...proModel({
    modelKey: VO61_PRO_FACTORY_LAYOUT,
    name: "VO61 Pro, factory firmware",
    productId: VO61_PRO_FACTORY_PRODUCT_ID,
    layout: factory61 as unknown as RawLayout,
  }),
};
