/** Thrown when the keyboard, or the data for it, doesn't follow the protocol of firmware updates. */
export class FirmwareProtocolError extends Error {
  override name = "FirmwareProtocolError";

  constructor(
    readonly code: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
