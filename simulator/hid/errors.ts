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

export function hidError(kind: keyof typeof ERRORS): DOMException {
  const [name, text] = ERRORS[kind];
  return new DOMException(text, name);
}
