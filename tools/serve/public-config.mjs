/** Where the page signs in, as set in the environment. Without it the studio works, but offers no account. */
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
