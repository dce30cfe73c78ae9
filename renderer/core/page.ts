import type { ActiveSdk } from "./active-sdk";
import type { ActivityLog } from "./activity-log";
import type { ButtonFeedback } from "./button-feedback";
import type { FeatureControllers } from "./controllers";
import type { StudioDom } from "./dom";
import type { HardwareWrite } from "./hardware-write";
import type { StudioState } from "./state";

/**
 * Every function of the page that needs its state, in a room named after the folder that declares it, and the
 * page's controllers. `renderer/rooms.ts` adds the rooms of the folders above this one.
 */
export interface PageFunctions extends Partial<FeatureControllers> {
  readonly core: ActivityLog & ButtonFeedback & ActiveSdk & HardwareWrite;
}

/** The argument of the factories of page functions. */
export interface Studio {
  readonly state: StudioState;
  readonly dom: StudioDom;
  /** All functions of the page. They call each other in both directions, so they use this record instead of imports. */
  readonly page: PageFunctions;
}

/** Creates the record that the factories get before its functions exist. Call `fill` once to add them. */
export function createPage(): { page: PageFunctions; fill: (functions: PageFunctions) => void } {
  let functions: PageFunctions | null = null;
  const page = new Proxy({} as PageFunctions, {
    get(_target, name) {
      if (!functions) throw new Error(`page.${String(name)} was used before the page was put together.`);
      return functions[name as keyof PageFunctions];
    },
  });
  return {
    page,
    fill(all) {
      if (functions) throw new Error("The page was put together twice.");
      // Controllers that load later are getters. Copy them as getters.
      functions = Object.freeze(
        Object.defineProperties({} as PageFunctions, Object.getOwnPropertyDescriptors(all)),
      );
    },
  };
}
