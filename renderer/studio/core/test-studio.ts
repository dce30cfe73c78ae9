import type { StudioDom } from "./dom";
import type { PageFunctions, Studio } from "./page";
import { createStudioState } from "./state";

/** For unit tests: a fresh state beside only those elements and page functions that the test is about. */
export function testStudio(parts: { dom?: Partial<StudioDom>; page?: Partial<PageFunctions> } = {}): Studio {
  return {
    state: createStudioState(),
    dom: (parts.dom ?? {}) as StudioDom,
    page: (parts.page ?? {}) as PageFunctions,
  };
}
