import type { Models } from "./firmware";
import { HE_KEYBOARDS } from "./he-keyboard/models";
import { MICE } from "./mice/models";

/** Every device that can be plugged in: model key, and how its firmware is made. */
export const MODELS: Models = { ...HE_KEYBOARDS, ...MICE };
