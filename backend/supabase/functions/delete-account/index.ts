import { createClient, isAuthRetryableFetchError } from "@supabase/supabase-js";
import { corsHeaders } from "@supabase/supabase-js/cors";

/** Returns the key that the service has set. Older projects only have the second variable. */
function secretKey(): string {
  const [key] = Object.values<string>(JSON.parse(Deno.env.get("SUPABASE_SECRET_KEYS") || "{}"));
  return key ?? Deno.env.get("SUPABASE_SERVICE_ROLE_KEY") ?? "";
}

const openServer = () =>
  createClient(Deno.env.get("SUPABASE_URL") ?? "", secretKey(), {
    auth: { persistSession: false, autoRefreshToken: false },
  });

type Bucket = ReturnType<ReturnType<typeof openServer>["storage"]["from"]>;

/** Number of files that the service lists or deletes at once. */
const BATCH = 1000;

/** Returns the paths of all files in a folder and its subfolders. */
async function filesIn(bucket: Bucket, folder: string, offset = 0): Promise<string[]> {
  const { data, error } = await bucket.list(folder, { limit: BATCH, offset });
  if (error) throw error;
  const found = data.map(({ id, name }) => {
    const path = `${folder}/${name}`;
    return id ? [path] : filesIn(bucket, path);
  });
  if (data.length === BATCH) found.push(filesIn(bucket, folder, offset + BATCH));
  return (await Promise.all(found)).flat();
}

/** Deletes the account that sends the request, with everything it has. */
async function deleteAccount(request: Request): Promise<[status: number, message: string]> {
  const body = await request.json().catch(() => null);
  if (body?.confirmation !== "DELETE") return [400, "Type DELETE to confirm."];

  const server = openServer();
  const token = request.headers.get("Authorization")?.replace(/^Bearer /i, "");
  const { data, error: refusal } = await server.auth.getUser(token || "none");
  if (isAuthRetryableFetchError(refusal)) throw refusal;
  if (!data.user) return [401, "Sign in first."];
  const { id } = data.user;

  // Delete the pictures first: if that fails, the account still exists and the user can try again.
  const bucket = server.storage.from("profile-avatars");
  const pictures = await filesIn(bucket, id);
  for (let start = 0; start < pictures.length; start += BATCH) {
    const { error } = await bucket.remove(pictures.slice(start, start + BATCH));
    if (error) throw error;
  }
  // This also deletes the account's rows.
  const { error } = await server.auth.admin.deleteUser(id);
  if (error) throw error;
  return [200, "The account is deleted."];
}

Deno.serve(async (request) => {
  if (request.method === "OPTIONS") return new Response(null, { headers: corsHeaders });
  const [status, message] = await deleteAccount(request).catch((error): [number, string] => {
    console.error(error);
    return [500, "The server has a problem. Try again later."];
  });
  return Response.json({ message }, { status, headers: corsHeaders });
});
