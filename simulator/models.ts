import type { Models } from "./firmware";
import { MICE } from "./mice/models";

/** Every device that can be plugged in: model key, and how its firmware is made. */
export const MODELS: Models = { ...MICE };
