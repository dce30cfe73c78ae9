/** The known facts when the restart into the bootloader seems to have failed. */
export interface RestartFacts {
  readonly code: string;
  /** The keyboard was seen disconnecting. */
  readonly hasLeft: boolean;
  /** The devices that the browser lists now, or null if it can't. */
  readonly present: { readonly bootloader: boolean; readonly keyboard: boolean } | null;
}

/** Errors after which the keyboard may still restart: the command was sent, but no answer arrived. */
const UNCERTAIN = ["bootloader-entry-timeout", "bootloader-entry-write-failed"];

const UNRESPONSIVE = [
  ...UNCERTAIN,
  "write-timeout",
  "ack-timeout",
  "disconnected",
  "app-handshake-timeout",
  "app-handshake-write-failed",
];

/** Errors whose own texts say what to do. */
const SELF_EXPLAINING = ["firmware-app-identity-changed", "several-keyboards", "session-missing"];

export function isUncertain(code: string): boolean {
  return UNCERTAIN.includes(code);
}

export function mayHaveRestarted({ code, hasLeft, present }: RestartFacts): boolean {
  return isUncertain(code) && (hasLeft || Boolean(present && (present.bootloader || !present.keyboard)));
}

/** Returns what the user can do about the failure. `text` is the failure's own message. */
export function restartAdvice({ code, present }: RestartFacts, text: string): string {
  if (SELF_EXPLAINING.includes(code)) return text;
  if (isUncertain(code) && present?.keyboard) {
    return "The keyboard is still connected in normal mode, so the firmware chooser was not opened. No firmware was written. Unplug the keyboard for 5 seconds, reconnect it, then press Restart keyboard. If it repeats, use the S + C + G recovery steps below.";
  }
  if (UNRESPONSIVE.includes(code)) {
    return "The keyboard stopped answering before installation began. No firmware was written. Close other keyboard tools and extra Studio tabs, unplug the keyboard for 5 seconds, reconnect it, then press Restart keyboard.";
  }
  return "The update did not start and no firmware was written. Close other keyboard software and extra Studio tabs, then press Restart keyboard.";
}
