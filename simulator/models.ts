import type { Models } from "./firmware";

/** Every device that can be plugged in: model key, and how its firmware is made. */
export const MODELS: Models = {};
