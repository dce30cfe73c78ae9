import { ADDRESSES, HOSTS } from "../renderer/addresses";

export const AUTH_CALLBACK_SCHEME = "ov-he-studio";
export const AUTH_CALLBACK_URL = "ov-he-studio://auth/callback";
export const PUBLIC_CONFIG_URL = ADDRESSES.publicConfig;
export const SUPABASE_PROJECT_HOST = HOSTS.backend;

/** Settings that a sign-in client may know. They never include secrets. */
export interface PublicAuthConfig {
  readonly supabaseUrl: string;
  readonly supabasePublishableKey: string;
}

/** Returns whether this is the address that the browser opens after a sign-in. Its query contains the code. */
export function isAuthCallbackUrl(value: unknown): boolean {
  const url = parse(value);
  return url?.protocol === `${AUTH_CALLBACK_SCHEME}:` && url.host === "auth" && url.pathname === "/callback";
}

/** Returns the sign-in address from the arguments that the system started the studio with, or "" if there is none. */
export function authCallbackFromArgv(argv: readonly string[] = []): string {
  return argv.find(isAuthCallbackUrl) ?? "";
}

export function isAllowedAuthStartUrl(value: unknown): boolean {
  const url = parse(value);
  return (
    url?.protocol === "https:" && url.host === SUPABASE_PROJECT_HOST && url.pathname === "/auth/v1/authorize"
  );
}

export function validatePublicAuthConfig(response: unknown): PublicAuthConfig {
  const { supabaseUrl, supabasePublishableKey } = (response ?? {}) as Partial<PublicAuthConfig>;
  const project = parse(supabaseUrl);
  if (project?.protocol !== "https:" || project.hostname !== SUPABASE_PROJECT_HOST) {
    throw new Error("The public sign-in service returned an unexpected project URL.");
  }
  const key = String(supabasePublishableKey ?? "").trim();
  if (!/^[\w.-]{20,}$/.test(key)) {
    throw new Error("The public sign-in service returned an invalid publishable key.");
  }
  return { supabaseUrl: project.origin, supabasePublishableKey: key };
}

function parse(value: unknown): URL | null {
  return URL.canParse(String(value)) ? new URL(String(value)) : null;
}
