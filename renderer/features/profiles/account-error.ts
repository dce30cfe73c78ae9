import { errorMessage } from "../../studio/core/texts";

/** What the server, the client or the browser says, and what it means to the user. */
const MEANINGS: readonly (readonly [pattern: RegExp, meaning: string])[] = [
  [/token has expired or is invalid/i, "This code is wrong or too old. Send a new one."],
  [
    /failed to fetch|networkerror|failed to send a request|json|jwt|session missing|permission denied|row-level security/i,
    "Your account can't be reached.",
  ],
];

/** The reason why something about the account failed, as the user is to read it. */
export function accountErrorMessage(error: unknown): string {
  const message = errorMessage(error);
  return MEANINGS.find(([pattern]) => pattern.test(message))?.[1] ?? message;
}
