/*
 * Builds the table of simulated HE keyboards by layout, each with its USB identity, the programs
 * its board can run and the named variants of plugging it in. The details and variants are plain
 * data that `keyboard` wraps. A `HeKeyboard` exists only once `create` is called with a board, and
 * each call makes a new one.
 */
import {
  DT61_AL_LAYOUT,
  DT61_PL_LAYOUT,
  OV75_CONFIG_PRODUCT_ID,
  OV75_PRODUCT_ID,
  OV75_RILO_LAYOUT,
} from "../../renderer/registry/usb-identities";
import type { Model, Models, PlugOptions } from "../firmware";
import { BOOTLOADER, type BoardDetails, HeKeyboard } from "./firmware";

const LARGE = "VE75VIRADU";
const ALUMINIUM = "VO61USQMJDLHEARGB";
const PLASTIC = "DT61USQMHMHEARGB";

/**
 * Both 61-size boards share this name and product id, so their details differ only in the model
 * key and the order of the programs.
 */
const compact = { productName: "VO61HE", productId: OV75_PRODUCT_ID };
const heldDown = { "S + C + G held": { firmware: BOOTLOADER } };

/** All models. Both 61-size boards can also run each other's program. */
export const HE_KEYBOARDS: Models = {
  [OV75_RILO_LAYOUT]: keyboard(
    "75-size HE",
    {
      modelKey: OV75_RILO_LAYOUT,
      productName: "OV75HE",
      productId: OV75_CONFIG_PRODUCT_ID,
      programs: [LARGE],
    },
    { "old firmware": { firmware: "3.21.08" }, ...heldDown },
    true,
  ),
  [DT61_AL_LAYOUT]: keyboard(
    "61-size HE, aluminum",
    { ...compact, modelKey: DT61_AL_LAYOUT, programs: [ALUMINIUM, PLASTIC] },
    { "plastic board's firmware": { firmware: PLASTIC }, ...heldDown },
  ),
  [DT61_PL_LAYOUT]: keyboard(
    "61-size HE, plastic",
    { ...compact, modelKey: DT61_PL_LAYOUT, programs: [PLASTIC, ALUMINIUM] },
    { "aluminum board's firmware": { firmware: ALUMINIUM }, ...heldDown },
  ),
};

function keyboard(
  name: string,
  details: BoardDetails,
  variants: Readonly<Record<string, PlugOptions>>,
  atFirstStart = false,
): Model {
  return {
    name,
    create: (board, options) => new HeKeyboard(board, details, options),
    variants,
    atFirstStart,
  };
}
