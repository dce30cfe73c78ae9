/*
 * Builds the state that key tests start from, with the app's own layout and library files in place
 * of invented data.
 */
import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { createStudioState, type StudioState } from "../../../core/state";
import { normalizeLayout } from "../layout";

const DATA = resolve(import.meta.dirname, "../../../public/data");

/**
 * Parses the file again on each call, so a test can change its layout or library without affecting
 * another state.
 */
function readData(name: string) {
  return JSON.parse(readFileSync(`${DATA}/${name}`, "utf8"));
}

/** For unit tests: returns the state after start-up with this model chosen. */
export function stateWithLayout(modelKey: string): StudioState {
  const state = createStudioState();
  const layout = normalizeLayout(readData(`layouts/${modelKey}.json`), modelKey);
  return Object.assign(state, {
    layoutName: modelKey,
    layout,
    fixedGroups: readData("keys.json").keysConfig,
    fixedFnIndexes: new Set(layout.keys.filter((key) => key.code === "KeyFn").map((key) => key.index)),
  });
}
