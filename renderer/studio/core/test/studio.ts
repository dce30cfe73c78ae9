import type { StudioDom } from "../dom";
import type { PageFunctions, Studio } from "../page";
import { createStudioState } from "../state";

/** What a test hands into the page: some functions of some rooms. */
export type PageParts = { readonly [Room in keyof PageFunctions]?: Partial<PageFunctions[Room]> };

/** Puts functions into the page's rooms, in place of those of the same name. Returns the page. */
export function addParts<Page extends PageParts>(page: Page, ...additions: PageParts[]): Page {
  const rooms: Record<string, object | undefined> = page;
  for (const addition of additions)
    for (const [name, room] of Object.entries(addition))
      rooms[name] = rooms[name] && room ? { ...rooms[name], ...room } : room;
  return page;
}

/** For unit tests: a fresh state beside only those elements and page functions that the test is about. */
export function testStudio(parts: { dom?: Partial<StudioDom>; page?: PageParts } = {}): Studio {
  return {
    state: createStudioState(),
    dom: (parts.dom ?? {}) as StudioDom,
    page: (parts.page ?? {}) as PageFunctions,
  };
}
