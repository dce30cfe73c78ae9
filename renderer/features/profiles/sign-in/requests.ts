import type { SupabaseClient } from "@supabase/supabase-js";

type Fetch = typeof globalThis.fetch;

const OPENS_SESSION = /\/auth\/v1\/(token|verify)\b/;
const RENEWS_SESSION = "/auth/v1/token?grant_type=refresh_token";
/** The server's answer if a session has ended. */
const IS_OVER = 400;

/**
 * Removes the time at which the session expires. It is based on the server's clock, but the client would
 * compare it with the computer's, which may be wrong by hours. Without it, the client uses the length of the
 * session.
 */
async function withoutServerTime(response: Response): Promise<Response> {
  const session = await response.json();
  delete session.expires_at;
  return Response.json(session);
}

const MISSING_REFERENCE = "23503";

/** Returns true if the server refused a row because its user no longer exists. */
async function accountIsGone(response: Response): Promise<boolean> {
  const answer =
    response.status === 409
      ? await response
          .clone()
          .json()
          .catch(() => null)
      : null;
  return answer?.code === MISSING_REFERENCE;
}

/**
 * Sends the client's requests. If the server says that the session has expired, it requests a new one and
 * tries again. Calls `onDeletion` if the account was deleted on another computer.
 */
export function createRequests(client: () => SupabaseClient, onDeletion: () => void): Fetch {
  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    const response = await fetch(input, init);
    if (response.ok && OPENS_SESSION.test(address)) return withoutServerTime(response);
    // The client would end the session after any refusal, such as "too many requests". Like this, it tries again.
    if (address.includes(RENEWS_SESSION) && response.status > IS_OVER)
      return new Response(null, { status: 503 });
    if (await accountIsGone(response)) onDeletion();
    if (response.status !== 401 || address.includes("/auth/v1/")) return response;
    // The computer's clock was set back since the session began.
    const { auth } = client();
    const { data, error } = await auth.refreshSession();
    // The client keeps a session that should still be valid, even if the server has ended it.
    if (error?.status === IS_OVER) await auth.signOut({ scope: "local" });
    if (!data.session) return response;
    const headers = new Headers(init?.headers);
    headers.set("Authorization", `Bearer ${data.session.access_token}`);
    return fetch(input, { ...init, headers });
  };
}
