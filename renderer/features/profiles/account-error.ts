import { errorMessage, technicalMessage } from "../../core/texts";

export const ACCOUNT_DELETED = "Your account was deleted.";

/** Errors from the server, the client or the browser, and what they mean for the user. */
const MEANINGS: readonly (readonly [pattern: RegExp, meaning: string])[] = [
  [/violates foreign key constraint/i, ACCOUNT_DELETED],
  [/token has expired or is invalid/i, "This code is wrong or has expired. Send a new one."],
  [
    // The client's text for an answer with the status 500 is "{}".
    /^\{\}$|failed to fetch|networkerror|failed to send a request|json|jwt|session missing|permission denied|row-level security/i,
    "Your account can't be reached.",
  ],
];

/** Returns the reason for an account error, as a text for the user. */
export function accountErrorMessage(error: unknown): string {
  const text = technicalMessage(error);
  return MEANINGS.find(([pattern]) => pattern.test(text))?.[1] ?? errorMessage(error);
}
