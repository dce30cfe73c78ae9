import type { StudioDom } from "../dom";
import type { PageFunctions, Studio } from "../page";
import { createStudioState } from "../state";

/** Functions that a test adds to the page, by room. */
export type PageParts = { readonly [Room in keyof PageFunctions]?: Partial<PageFunctions[Room]> };

/**
 * Adds functions to the page's rooms and replaces those of the same name. Controllers that load later can be getters.
 * Returns the page.
 */
export function addParts<Page extends PageParts>(page: Page, ...additions: PageParts[]): Page {
  const rooms: Record<string, object | undefined> = page;
  for (const addition of additions)
    for (const [name, room] of Object.entries(Object.getOwnPropertyDescriptors(addition))) {
      const former = rooms[name];
      if (room.get) Object.defineProperty(rooms, name, room);
      else rooms[name] = former && room.value ? { ...former, ...room.value } : room.value;
    }
  return page;
}

/** Creates a fresh state for unit tests, with only the elements and page functions that the test needs. */
export function testStudio(parts: { dom?: Partial<StudioDom>; page?: PageParts } = {}): Studio {
  return {
    state: createStudioState(),
    dom: (parts.dom ?? {}) as StudioDom,
    page: (parts.page ?? {}) as PageFunctions,
  };
}
