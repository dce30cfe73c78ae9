import type { Models } from "./firmware";
import { HE_KEYBOARDS } from "./he-keyboard/models";
import { HEADSETS } from "./headset/dongle";
import { MICE } from "./mice/models";
import { PRO_KEYBOARDS } from "./pro-keyboard/firmware";
import { R_PRO_KEYBOARDS } from "./r-pro-keyboard/firmware";
import { R_SERIES_KEYBOARDS } from "./r-series/firmware";
import { VIA_KEYBOARDS } from "./via-keyboard/firmware";

/** Every device that can be plugged in, by model key. */
export const MODELS: Models = {
  ...HE_KEYBOARDS,
  ...PRO_KEYBOARDS,
  ...VIA_KEYBOARDS,
  ...R_PRO_KEYBOARDS,
  ...R_SERIES_KEYBOARDS,
  ...MICE,
  ...HEADSETS,
};
