import { SELKA_DISPLAY_NAME } from "../../registry/usb-identities";

/** An error whose message is for the user. `details` is for the code that handles it. */
export class MouseError extends Error {
  constructor(
    message: string,
    readonly details: Readonly<Record<string, unknown>> = {},
  ) {
    super(message);
  }
}

/** An error of a Garrow PRO. */
export class TormakProtocolError extends MouseError {
  override name = "TormakProtocolError";
}

/** Returns the error of a Garrow PRO whose receiver answers, but not the mouse itself. */
export function asleepGarrowError(): TormakProtocolError {
  return new TormakProtocolError("The wireless mouse is offline. Wake it and try again.", { asleep: true });
}

export class TormakUnsupportedCommandError extends TormakProtocolError {
  override name = "TormakUnsupportedCommandError";

  constructor(command: number) {
    super(`The connected mouse does not support command ${hexByte(command)}.`, { command });
  }
}

export class TormakV2ProtocolError extends MouseError {
  override name = "TormakV2ProtocolError";
}

export class TormakV2UnsupportedError extends TormakV2ProtocolError {
  override name = "TormakV2UnsupportedError";

  constructor(feature: string) {
    super(`TORMAK V2 does not expose ${feature} in its SDK.`, { feature });
  }
}

/** An error of a Selka. With `details.asleep`, the mouse didn't answer, most likely because it is asleep. */
export class SelkaProtocolError extends MouseError {
  override name = "SelkaProtocolError";
}

export class SelkaUnsupportedError extends SelkaProtocolError {
  override name = "SelkaUnsupportedError";

  constructor(feature: string) {
    super(`${SELKA_DISPLAY_NAME} does not support ${feature}.`, { feature });
  }
}

export function messageOf(cause: unknown): string {
  return cause instanceof Error ? cause.message : String(cause);
}

/** Returns a byte as text, for example "0x1b". */
export function hexByte(value: number): string {
  return `0x${value.toString(16).padStart(2, "0")}`;
}
