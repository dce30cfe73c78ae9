// Chromium's own names and texts. Studio recognizes some of these errors by their text.
const ERRORS = {
  noGesture: ["SecurityError", "Must be handling a user gesture to show a permission request."],
  chooserClosed: ["NotFoundError", "No device selected."],
  changing: ["InvalidStateError", "An operation that changes the device state is in progress."],
  alreadyOpen: ["InvalidStateError", "The device is already open."],
  notOpen: ["InvalidStateError", "The device must be opened first."],
  forgotten: ["InvalidStateError", "The device has been forgotten."],
  openRefused: ["NotAllowedError", "Failed to open the device."],
  closed: ["NetworkError", "The device was closed unexpectedly."],
  writeFailed: ["NotAllowedError", "Failed to write the report."],
  featureWriteFailed: ["NotAllowedError", "Failed to write the feature report."],
  featureReadFailed: ["NotAllowedError", "Failed to receive the feature report."],
} as const;

/** Returns the error of a call such as "open". Chromium names the call before the text. */
export function hidError(kind: keyof typeof ERRORS, call: string): DOMException {
  const [name, text] = ERRORS[kind];
  const owner = call === "requestDevice" ? "HID" : "HIDDevice";
  return new DOMException(`Failed to execute '${call}' on '${owner}': ${text}`, name);
}
