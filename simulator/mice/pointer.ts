import type { Collection } from "../firmware";

/** The interface that moves the pointer. Every mouse has one, and it can't be used for settings. */
export const POINTER: Collection = { usagePage: 1, usage: 2, inputReports: [{ reportId: 1, bytes: 7 }] };
