/*
 * Calls one factory for each screen with the same `studio` object and gathers the results in a
 * single object. The four workspace factories are spread into one flat `workspaces` object, so if
 * two of them return the same name, the later one replaces the earlier one.
 */
import type { Studio } from "../core/page";
import { createBackgroundMode } from "./background/background-mode";
import { createGateRoom } from "./gate";
import { createHub } from "./hub";
import { createNavigation } from "./navigation";
import { createCloudRefresh } from "./workspaces/cloud-refresh";
import { createHeadsetWorkspace } from "./workspaces/headset";
import { createKeyboardWorkspaces } from "./workspaces/keyboard";
import { createMouseWorkspace } from "./workspaces/mouse";

/** Creates the gate, the device library, the page of each device family, and the navigation between them. */
export function createScreens(studio: Studio) {
  return {
    gate: createGateRoom(studio),
    navigation: createNavigation(studio),
    hub: createHub(studio),
    workspaces: {
      ...createKeyboardWorkspaces(studio),
      ...createHeadsetWorkspace(studio),
      ...createMouseWorkspace(studio),
      ...createCloudRefresh(studio),
    },
    background: createBackgroundMode(studio),
  };
}
