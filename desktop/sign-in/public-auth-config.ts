/*
 * Fetches the public sign-in configuration and returns it only after the size limit, JSON parsing
 * and validation have passed.
 */
import { PUBLIC_CONFIG_URL, type PublicAuthConfig, validatePublicAuthConfig } from "../auth-contract";
import { type Fetch, readLimited } from "../network";

const PUBLIC_CONFIG_TIMEOUT_MS = 8000;
const MAX_BYTES = 65_536;

/** Loads the sign-in settings each time, because the program doesn't contain a key for the backend. */
export async function getPublicAuthConfig(
  fetchPage: Fetch,
  { timeout = PUBLIC_CONFIG_TIMEOUT_MS } = {},
): Promise<PublicAuthConfig> {
  // One signal covers both the request and the reading of the body, so a slow body can't extend
  // the limit.
  const signal = AbortSignal.timeout(timeout);
  try {
    const response = await fetchPage(PUBLIC_CONFIG_URL, {
      cache: "no-store",
      headers: { Accept: "application/json" },
      signal,
    });
    if (!response.ok) {
      throw new Error(`Public sign-in configuration is unavailable (HTTP ${response.status}).`);
    }
    const body = await readLimited(response, MAX_BYTES, () => {
      throw new Error("The public sign-in service returned an unexpectedly large answer.");
    });
    return validatePublicAuthConfig(JSON.parse(new TextDecoder().decode(body)));
  } catch (error) {
    // Checks the signal and not the error, so a timeout gives the same message at whichever step
    // it struck.
    throw signal.aborted ? new Error("Public sign-in configuration timed out.") : error;
  }
}
