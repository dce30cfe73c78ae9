/*
 * Gives each test computer its own client and unsaved session, while `fetch` leads them all to the
 * backend they were opened with.
 */
import { createClient } from "@supabase/supabase-js";
import { BACKEND_KEY, BACKEND_URL, type Backend } from "../backend";

/** Opens a separate computer. With an e-mail address, it is signed in. */
export async function openComputer(backend: Backend, email = "") {
  const client = createClient(BACKEND_URL, BACKEND_KEY, {
    auth: { persistSession: false, autoRefreshToken: false },
    global: { fetch: backend.fetch },
  });
  if (email) {
    await client.auth.signInWithOtp({ email });
    // The latest mail holds the code just requested, so nothing else may send mail in between.
    const token = backend.mails.at(-1)?.code ?? "";
    const { error } = await client.auth.verifyOtp({ email, token, type: "email" });
    if (error) throw error;
  }
  const { data } = await client.auth.getSession();
  return { client, userId: data.session?.user.id ?? "" };
}
