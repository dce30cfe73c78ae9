/*
 * Checks when `compileScene` stops waiting for shaders and what it returns, with a fake renderer
 * and a fake clock, so that eight seconds pass at once.
 */
import { type Camera, Material, type Scene, type WebGLRenderer } from "three";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { compileScene } from "./model-loader";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Returns a renderer that compiles one shader in this time. */
function rendererReadyAfter(milliseconds: number): WebGLRenderer {
  const end = performance.now() + milliseconds;
  const currentProgram = { isReady: () => performance.now() >= end };
  return {
    compile: () => new Set([new Material()]),
    properties: { get: () => ({ currentProgram }) },
  } as unknown as WebGLRenderer;
}

// Shaders that are ready after 95 milliseconds are noticed at 100. Running out of time still gives
// true, and only a scene that is no longer wanted gives false.
test.each([
  ["at once", 0, Number.POSITIVE_INFINITY, true, 0],
  ["as soon as they are ready", 95, Number.POSITIVE_INFINITY, true, 100],
  ["after eight seconds", 60_000, Number.POSITIVE_INFINITY, true, 8010],
  ["until they are no longer needed", 60_000, 200, false, 200],
])("waiting for shaders ends %s", async (_when, readyAfter, wantedFor, expected, after) => {
  const start = performance.now();
  const wanted = () => performance.now() - start < wantedFor;
  // The end time is taken as soon as the promise resolves, because the clock then runs on to
  // 10,000.
  const compiled = compileScene(rendererReadyAfter(readyAfter), {} as Scene, {} as Camera, wanted).then(
    (result) => [result, performance.now() - start],
  );
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await compiled).toEqual([expected, after]);
});
