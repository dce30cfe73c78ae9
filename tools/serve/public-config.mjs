/** Returns the sign-in settings from the environment. Without them the studio works, but has no accounts. */
export function publicConfig(env = process.env) {
  const config = {
    supabaseUrl: env.NEXT_PUBLIC_SUPABASE_URL ?? "",
    supabasePublishableKey: env.NEXT_PUBLIC_SUPABASE_PUBLISHABLE_KEY ?? "",
  };
  const body = Buffer.from(JSON.stringify(config));
  return {
    type: "application/json; charset=utf-8",
    compressible: false,
    etag: `"${body.toString("base64url")}"`,
    body,
  };
}
