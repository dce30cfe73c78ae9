/** Address of the keyboard workspace and the gate. */
export const ROOT_ROUTE = "/";
/** Address of the device library and the pages of mice and headsets. */
export const DEVICES_ROUTE = "/devices";

export type Route = typeof ROOT_ROUTE | typeof DEVICES_ROUTE;

export interface Routes {
  appRoutePath(): Route;
  writeAppRoute(route: Route, options?: { replace?: boolean }): void;
}

/** Returns the route of an address. A page that was loaded from a file has only one. */
export function routeOf({ protocol, pathname }: Pick<URL, "protocol" | "pathname">): Route {
  return protocol !== "file:" && pathname === DEVICES_ROUTE ? DEVICES_ROUTE : ROOT_ROUTE;
}

/** Returns the address to write for a route, or null if the page has no routes or is already there. */
export function addressFor(route: Route, current: string): string | null {
  const address = new URL(current);
  if (address.protocol === "file:" || address.pathname === route) return null;
  address.pathname = route;
  return address.href;
}

export function createRoutes(): Routes {
  return {
    appRoutePath: () => routeOf(location),

    writeAppRoute(route, { replace = false } = {}) {
      const address = addressFor(route, location.href);
      if (!address) return;
      const entry = { ...history.state, orvantaStudioRoute: route };
      if (replace) history.replaceState(entry, "", address);
      else history.pushState(entry, "", address);
    },
  };
}
