/*
 * Gives protocol failures their own classes, so callers can tell an unsupported feature from other
 * errors, and formats bytes as hexadecimal.
 */
import { MouseError } from "../mouse-error";
import { SELKA_SPEC } from "../selka";

/** `details.asleep`: the mouse didn't answer, most likely because it sleeps. */
export class SelkaProtocolError extends MouseError {
  override name = "SelkaProtocolError";
}

export class SelkaUnsupportedError extends SelkaProtocolError {
  override name = "SelkaUnsupportedError";

  constructor(feature: string) {
    super(`${SELKA_SPEC.displayName} does not support ${feature}.`, { feature });
  }
}

/**
 * Pads to two digits: 9 becomes 0x09.
 */
export function hexByte(value: number): string {
  return `0x${value.toString(16).toUpperCase().padStart(2, "0")}`;
}
