/*
 * Checks the line that a failure is reduced to: code first, unless the message starts with it in
 * whatever case, then the deepest cause's message, cut at 180 characters.
 */
import { expect, test } from "vitest";
import { firmwareErrorDiagnostic } from "./error-diagnostic";

/**
 * The two errors cause each other. The search must stop at "inner", whose cause it has visited
 * already, instead of running forever.
 */
const circular = new Error("outer");
circular.cause = new Error("inner", { cause: circular });

test.each([
  [Object.assign(new Error("No   answer\n came."), { code: "ack-timeout" }), "ack-timeout: No answer came."],
  [Object.assign(new Error("ACK-timeout: none"), { code: "ack-timeout" }), "ACK-timeout: none"],
  [new Error("Stopped.", { cause: { code: "busy", message: "In use" } }), "busy: In use"],
  [circular, "inner"],
  [new DOMException("The device was closed.", "NetworkError"), "The device was closed."],
  ["Unplugged", "Unplugged"],
  [new Error("x".repeat(200)), "x".repeat(180)],
  [
    new DOMException("Failed to execute 'open' on 'HIDDevice': Failed to open the device."),
    "Failed to open the device.",
  ],
])("%s is described in one line", (error, line) => {
  expect(firmwareErrorDiagnostic(error)).toBe(line);
});
