/*
 * Checks that connection errors are turned into advice the user can act on.
 */
import { expect, test } from "vitest";
import { connectionFailureMessage } from "./connection-failure";

// The first two rows show that neither case nor the word "the" matters. The last two match no
// advice: one keeps its own text, and the empty one gets the general message.
test.each([
  [new Error("FAILED TO WRITE THE REPORT."), /busy/],
  [new Error("Failed to write report"), /busy/],
  [new DOMException("Failed to execute 'open' on 'HIDDevice': Failed to open the device."), /busy/],
  [
    new DOMException(
      "Failed to execute 'requestDevice' on 'HID': Must be handling a user gesture to show a permission request.",
    ),
    /^The browser couldn't open its device list\. Click again/,
  ],
  [new TypeError("Failed to fetch dynamically imported module: x.js"), /Reload the page/],
  [new Error("The layout of VE75VIRADU has not been loaded yet."), /Reload the page/],
  [new Error("OVR87 did not answer command 0x2C."), /wake it/],
  [new Error("OVR61 did not answer the HID command."), /wake it/],
  [new Error("OVR87 requires firmware 12 or newer."), /requires firmware 12/],
  ["", /^Connection failed$/],
])("%s is shown with advice for the user", (error, advice) => {
  expect(connectionFailureMessage(error)).toMatch(advice);
});
