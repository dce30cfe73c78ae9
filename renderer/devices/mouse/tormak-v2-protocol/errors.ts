/*
 * Gives the protocol's errors a common base, so a handler for `TormakV2ProtocolError` also catches
 * requests for unsupported features.
 */
import { MouseError } from "../mouse-error";

export class TormakV2ProtocolError extends MouseError {
  override name = "TormakV2ProtocolError";
}

export class TormakV2UnsupportedError extends TormakV2ProtocolError {
  override name = "TormakV2UnsupportedError";

  constructor(feature: string) {
    super(`TORMAK V2 does not expose ${feature} in its SDK.`, { feature });
  }
}
