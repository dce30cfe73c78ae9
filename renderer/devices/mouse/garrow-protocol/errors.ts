/*
 * Errors of the protocol; the one for an unsupported command names its code in hex and also hands
 * the number to MouseError.
 */
import { MouseError } from "../mouse-error";

export class TormakProtocolError extends MouseError {
  override name = "TormakProtocolError";
}

export class TormakUnsupportedCommandError extends TormakProtocolError {
  override name = "TormakUnsupportedCommandError";

  constructor(command: number) {
    super(`The connected mouse does not support command ${hexByte(command)}.`, { command });
  }
}

export function hexByte(value: number): string {
  // Two digits at least: 7 becomes 0x07.
  return `0x${value.toString(16).padStart(2, "0")}`;
}
