/*
 * Checks the functions that translate between addresses and pages. routeOf reads the route from an
 * address, addressFor gives the address to write, and destination picks the page from the route
 * and the facts about the session. They take all they need as arguments, so each case is a row in
 * a table and no page is opened.
 */
import { expect, test } from "vitest";
import { destination } from "./route-sync";
import { addressFor, DEVICES_ROUTE, ROOT_ROUTE, routeOf } from "./routes";

// Query and hash don't matter, but the path must be exactly /devices: a slash at its end already
// gives the root.
test.each([
  ["https://studio.test/", ROOT_ROUTE],
  ["https://studio.test/devices?skin=white#x", DEVICES_ROUTE],
  ["https://studio.test/devices/", ROOT_ROUTE],
  ["file:///devices", ROOT_ROUTE],
])("%s shows %s", (address, route) => {
  expect(routeOf(new URL(address))).toBe(route);
});

// Query and hash are carried over. Null means that nothing is to be written, because the route is
// already shown or the page is a file.
test.each([
  ["https://studio.test/?a=1#x", DEVICES_ROUTE, "https://studio.test/devices?a=1#x"],
  ["https://studio.test/devices", DEVICES_ROUTE, null],
  ["https://studio.test/devices", ROOT_ROUTE, "https://studio.test/"],
  ["file:///app/index.html", DEVICES_ROUTE, null],
] as const)("from %s to %s writes %s", (current, route, address) => {
  expect(addressFor(route, current)).toBe(address);
});

const nobody = {
  libraryAccessible: false,
  onDevicePage: false,
  keyboardConnected: false,
  signedIn: false,
  local3dWorkspace: false,
};
const keyboard = { ...nobody, libraryAccessible: true, keyboardConnected: true };
const account = { ...nobody, libraryAccessible: true, signedIn: true };

// Rows with several facts fix the order of the checks: an accessible device page comes before a
// connected keyboard, and the keyboard before the account.
test.each([
  [DEVICES_ROUTE, keyboard, "library"],
  [DEVICES_ROUTE, nobody, "no-library"],
  // Users who sign in on a mouse's page stay there, also in the desktop app.
  [DEVICES_ROUTE, { ...account, onDevicePage: true }, "here"],
  [ROOT_ROUTE, { ...keyboard, onDevicePage: true }, "here"],
  [DEVICES_ROUTE, { ...nobody, onDevicePage: true }, "no-library"],
  [ROOT_ROUTE, { ...keyboard, signedIn: true }, "keyboard"],
  [ROOT_ROUTE, account, "home-library"],
  // A mouse alone gives access to the library, and the desktop app always has it. Neither makes it the start
  // page.
  [ROOT_ROUTE, { ...nobody, libraryAccessible: true }, "gate"],
  [ROOT_ROUTE, { ...nobody, local3dWorkspace: true }, "local-3d-workspace"],
] as const)("%s with %o leads to %s", (route, facts, expected) => {
  expect(destination({ route, ...facts })).toBe(expected);
});
