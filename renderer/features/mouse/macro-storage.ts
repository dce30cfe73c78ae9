import { isRecord, readStored, writeStored } from "../../core/stored";
import type { ContextMacro } from "../../devices/mouse/mouse-settings";

/** Stores the macros of a model that can't report them, so that they are still known after the page was reloaded. */
export function macroStorage(modelKey: string) {
  const storageKey = `ov-mouse-macros:${modelKey}`;
  const stored = readStored(storageKey);
  return {
    macros: new Map(
      Object.entries(isRecord(stored) ? stored : {}).map(([key, macro]) => [
        Number(key),
        macro as ContextMacro,
      ]),
    ),
    storeMacros: (macros: ReadonlyMap<number, ContextMacro>) =>
      writeStored(storageKey, Object.fromEntries(macros)),
  };
}
