import type { Collection } from "../firmware";

/** The interface that moves the pointer: every mouse has it, and none can be configured through it. */
export const POINTER: Collection = { usagePage: 1, usage: 2, inputReports: [{ reportId: 1, bytes: 7 }] };
