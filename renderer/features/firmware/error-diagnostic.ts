import { technicalMessage } from "../../core/texts";
import { isObject } from "../../devices/he-keyboard/numbers";

const LONGEST = 180;
/** The browser's name for the call that failed. In a narrow window, it would hide the error itself. */
const CALL = /^Failed to execute '\w+' on '\w+': /;

/** Returns a short technical line about a failure: its code and its deepest cause. */
export function firmwareErrorDiagnostic(error: unknown): string {
  const deepest = deepestCause(error);
  const code = codeOf(error) || codeOf(deepest);
  const message = technicalMessage(deepest).replace(CALL, "").replace(/\s+/g, " ").trim();
  const isNamed = message.toLowerCase().startsWith(code.toLowerCase());
  return (isNamed ? message : `${code}: ${message}`).slice(0, LONGEST);
}

function deepestCause(error: unknown): unknown {
  const visited = new Set<unknown>();
  let current = error;
  while (isObject(current)) {
    visited.add(current);
    if (!isObject(current.cause) || visited.has(current.cause)) break;
    current = current.cause;
  }
  return current;
}

function codeOf(error: unknown): string {
  // Browsers number their own errors, but the numbers help nobody.
  return isObject(error) && typeof error.code === "string" ? error.code.trim() : "";
}
