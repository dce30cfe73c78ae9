import type { SupabaseClient } from "@supabase/supabase-js";

type Fetch = typeof globalThis.fetch;

const OPENS_SESSION = /\/auth\/v1\/(token|verify)\b/;

/**
 * The server tells by its own clock when a session ends, and the client would compare that with the computer's, which
 * may be hours off. Without it, the client reckons from the length of the session.
 */
async function withoutServerTime(response: Response): Promise<Response> {
  const session = await response.json();
  delete session.expires_at;
  return Response.json(session);
}

/** Sends the requests of the accounts' client, with a new session where the server takes the old one for expired. */
export function createRequests(client: () => SupabaseClient): Fetch {
  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    const response = await fetch(input, init);
    if (response.ok && OPENS_SESSION.test(address)) return withoutServerTime(response);
    if (response.status !== 401 || address.includes("/auth/v1/")) return response;
    // The computer's clock has been set back since the session began.
    const { data } = await client().auth.refreshSession();
    if (!data.session) return response;
    const headers = new Headers(init?.headers);
    headers.set("Authorization", `Bearer ${data.session.access_token}`);
    return fetch(input, { ...init, headers });
  };
}
