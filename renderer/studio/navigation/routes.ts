/** The keyboard workspace or the gate. */
export const ROOT_ROUTE = "/";
/** The device library, and the pages of mice and headsets. */
export const DEVICES_ROUTE = "/devices";

export type Route = typeof ROOT_ROUTE | typeof DEVICES_ROUTE;

export interface Routes {
  appRoutePath(): Route;
  writeAppRoute(route: Route, options?: { replace?: boolean }): void;
}
