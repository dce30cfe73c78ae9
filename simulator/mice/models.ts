import { PB318_MODEL_KEY } from "../../renderer/registry/usb-identities";
import type { Models } from "../firmware";
import { GarrowFirmware } from "./garrow";

export const MICE: Models = {
  [PB318_MODEL_KEY]: {
    name: "Garrow PRO",
    create: (board, options) => new GarrowFirmware(board, options),
    variants: {
      "2.4 GHz": { link: "receiver" },
      "2.4 GHz, Garrow receiver": { link: "garrow-receiver" },
    },
  },
};
