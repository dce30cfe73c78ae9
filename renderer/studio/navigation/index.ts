/*
 * Joins the parts of the navigation into one object. The setDeviceSurface function is kept out of
 * the spread surfaces and handed to the family switch and the route sync, which change the page
 * through it.
 */
import type { Studio } from "../../core/page";
import { createFamilySwitch, type FamilySwitch } from "./family-switch";
import { createLayoutSelect, type LayoutSelect } from "./layout-select";
import { createRouteSync, type RouteSync } from "./route-sync";
import { createRoutes, type Routes } from "./routes";
import { createSurfaces, type Surfaces } from "./surfaces";
import { createWorkspaceTabs, type WorkspaceTabs } from "./workspace-tabs";

export type Navigation = Routes & RouteSync & Surfaces & FamilySwitch & WorkspaceTabs & LayoutSelect;

/** Creates the functions that move between the gate, the device library and each device's page. */
export function createNavigation(studio: Studio): Navigation {
  const { setDeviceSurface, ...surfaces } = createSurfaces(studio);
  // transitionDeviceFamily stays behind here, because openDevicePage wraps it and also enters the
  // studio and sets the surface.
  const { openDevicePage, familySwitchSettled } = createFamilySwitch(studio, setDeviceSurface);
  return {
    ...createRoutes(),
    ...surfaces,
    openDevicePage,
    familySwitchSettled,
    ...createRouteSync(studio, setDeviceSurface),
    ...createWorkspaceTabs(studio),
    ...createLayoutSelect(studio),
  };
}
