import type { SupabaseClient } from "@supabase/supabase-js";
import type { AccountParts } from "../account/parts";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { withTimeout } from "../with-timeout";
import type { PublicAuthConfig } from "./public-config";
import { createRequests } from "./requests";
import type { SignOutReason } from "./session";
import { createSessionStorage } from "./session-storage";

/** The connection to the account server. */
export interface AuthClient {
  /** Creates the account client. Can be called again after an error. */
  connectAuthClient(config: PublicAuthConfig): Promise<void>;
  /** Ends the session on this computer, even if the server can't be reached. */
  endAccountSession(reason: SignOutReason): Promise<void>;
}

/** Parameters that a failed sign-in adds to Studio's address. */
const FAILURE_PARAMETERS = ["code", "error", "error_code", "error_description"];

export function createAuthClient(context: ProfileContext, parts: AccountParts): AuthClient {
  const { state } = context;
  const { auth } = state;
  /** Address to which the system's browser returned. In the desktop app, it opens the app again. */
  let callback = "";
  let listens = false;
  const storage = createSessionStorage();

  const onDeletion = () => void parts.endAccountSession("deleted elsewhere");

  async function createClient({
    supabaseUrl,
    supabasePublishableKey,
  }: PublicAuthConfig): Promise<SupabaseClient> {
    if (!supabaseUrl || !supabasePublishableKey) {
      throw new Error(
        "Public Supabase configuration is incomplete. Set NEXT_PUBLIC_SUPABASE_URL and NEXT_PUBLIC_SUPABASE_PUBLISHABLE_KEY.",
      );
    }
    const library = await import("@supabase/supabase-js").catch(() => {
      throw new Error("The secure sign-in client did not load.");
    });
    const client: SupabaseClient = library.createClient(supabaseUrl, supabasePublishableKey, {
      auth: {
        persistSession: true,
        autoRefreshToken: true,
        detectSessionInUrl: true,
        flowType: "pkce",
        storage,
      },
      global: { fetch: createRequests(() => client, onDeletion) },
    });
    // The client must not be called from its own listener.
    client.auth.onAuthStateChange((event, session) => {
      // If there is no session at first, perhaps the server just didn't renew it.
      if (event === "INITIAL_SESSION" && !session) return;
      setTimeout(async () => {
        // Another window may report its session after the user has signed out here.
        const isOver = session !== null && !(await client.auth.getSession()).data.session;
        if (!isOver) await parts.handleProfileAuthSession(session);
      });
    });
    return client;
  }

  async function completeCallback(): Promise<boolean> {
    const url = callback;
    if (!url || !auth.client || !auth.ready) return false;
    callback = "";
    parts.setProfileAuthBusy("google");
    try {
      const { searchParams, hash } = new URL(url);
      const fragment = new URLSearchParams(hash.slice(1));
      const parameter = (name: string) => searchParams.get(name) ?? fragment.get(name);
      const refusal = parameter("error_description") ?? parameter("error");
      if (refusal) throw new Error(refusal);
      const code = parameter("code");
      if (!code) throw new Error("Google sign-in returned without an authorization code.");
      const { data, error } = await auth.client.auth.exchangeCodeForSession(code);
      if (error) throw error;
      parts.setProfileAuthMessage("Signed in. Syncing your profiles…", "success");
      await parts.handleProfileAuthSession(data.session);
      return true;
    } catch (error) {
      parts.setProfileAuthMessage(accountErrorMessage(error), "error");
      return false;
    } finally {
      parts.setProfileAuthBusy();
    }
  }

  /** Shows why the sign-in failed, after the user returns from Google or from the link in an e-mail. */
  async function explainReturn(client: SupabaseClient): Promise<void> {
    const { error } = await client.auth.initialize();
    if (!error) return;
    const address = new URL(location.href);
    for (const name of FAILURE_PARAMETERS) address.searchParams.delete(name);
    address.hash = "";
    history.replaceState(history.state, "", address);
    if (auth.user) return;
    const pending = parts.profileAuthPendingAction();
    parts.openProfileAuth(pending ? { ...pending, createProfile: true } : {});
    parts.setProfileAuthMessage(accountErrorMessage(error), "error");
  }

  return {
    async connectAuthClient(config) {
      if (!listens) {
        window.ovDesktop?.onAuthCallback?.((url) => {
          callback = url;
          void completeCallback();
        });
        listens = true;
      }
      const known = auth.client;
      const client = known ?? (await createClient(config));
      auth.client = client;
      const { data, error } = await withTimeout(client.auth.getSession());
      if (error) throw error;
      auth.ready = true;
      parts.setProfileAuthMessage();
      if (!(await completeCallback())) await parts.handleProfileAuthSession(data.session);
      if (!known) await explainReturn(client);
    },

    async endAccountSession(reason) {
      const { client, session } = auth;
      parts.noteSignOutReason(reason);
      // Otherwise the client asks the server before it notifies the other windows.
      storage.forget();
      await client?.auth.signOut({ scope: "local" });
      if (session) void client?.auth.admin.signOut(session.access_token, "local").catch(() => {});
      await parts.handleProfileAuthSession(null);
    },
  };
}
