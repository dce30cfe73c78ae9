import type { SupabaseClient } from "@supabase/supabase-js";
import type { AccountParts } from "../account/parts";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { withTimeout } from "../with-timeout";
import type { PublicAuthConfig } from "./public-config";
import { createRequests } from "./requests";
import { createSessionStorage } from "./session-storage";

/** The connection to the accounts' server. */
export interface AuthClient {
  /** Safe to call again after a failure. */
  connectAuthClient(config: PublicAuthConfig): Promise<void>;
  /** On this computer, whether the server can be told or not. */
  endAccountSession(): Promise<void>;
}

/** What a failed sign-in adds to the studio's address. */
const FAILURE_PARAMETERS = ["code", "error", "error_code", "error_description"];

export function createAuthClient(context: ProfileContext, parts: AccountParts): AuthClient {
  const { state } = context;
  const { auth } = state;
  /** Where the system's browser came back to; in the desktop app it opens the app again. */
  let callback = "";
  let listens = false;
  const storage = createSessionStorage();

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
      global: { fetch: createRequests(() => client) },
    });
    // The client must not be called from within its own announcement.
    client.auth.onAuthStateChange((event, session) => {
      // No session at first may also mean that the server didn't renew it.
      if (event === "INITIAL_SESSION" && !session) return;
      setTimeout(() => void parts.handleProfileAuthSession(session));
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

  /** The way back from Google, or from the link in a mail, tells why nobody is signed in. */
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

    async endAccountSession() {
      const { client, session } = auth;
      // Without it, the client asks no server before it tells the other windows.
      storage.forget();
      await client?.auth.signOut({ scope: "local" });
      if (session) void client?.auth.admin.signOut(session.access_token, "local").catch(() => {});
      await parts.handleProfileAuthSession(null, { wasAsked: true });
    },
  };
}
