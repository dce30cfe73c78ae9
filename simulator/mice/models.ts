/*
 * Builds the table that finds a mouse's simulated firmware by its model key. Each entry gives a
 * display name and a function that creates the firmware on a board.
 */
import {
  PB318_MODEL_KEY,
  SELKA_MODEL_KEY,
  TORMAK_V2_MODEL_KEY,
} from "../../renderer/registry/usb-identities";
import type { Models } from "../firmware";
import { GarrowFirmware } from "./garrow";
import { SelkaFirmware } from "./selka";
import { TormakV2Firmware } from "./tormak-v2";

export const MICE: Models = {
  [PB318_MODEL_KEY]: {
    name: "Garrow PRO",
    create: (board, options) => new GarrowFirmware(board, options),
    variants: {
      "2.4 GHz": { link: "receiver" },
      "2.4 GHz, Garrow receiver": { link: "garrow-receiver" },
    },
  },
  [TORMAK_V2_MODEL_KEY]: {
    name: "Tormak V2",
    // The firmware compares the variant's value as a plain string, so "readable" and "earlier"
    // have to be spelled the same in both places.
    create: (board, options) => new TormakV2Firmware(board, options),
    variants: {
      // Only the desktop app can read everything from the real mouse, not a browser.
      "readable by a browser": { firmware: "readable" },
      "earlier board": { firmware: "earlier" },
    },
  },
  [SELKA_MODEL_KEY]: { name: "Selka", create: (board) => new SelkaFirmware(board) },
};
