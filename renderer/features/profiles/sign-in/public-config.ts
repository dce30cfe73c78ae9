const PUBLIC_CONFIG_ENDPOINT = "/api/public-config";
const PUBLIC_CONFIG_TIMEOUT_MS = 10_000;

/** Address and key of the account server. Both are public. */
export interface PublicAuthConfig {
  readonly supabaseUrl?: string;
  readonly supabasePublishableKey?: string;
}

/** Returns a function that loads the configuration once. After an error, the next call tries again. */
export function createPublicConfig(): () => Promise<PublicAuthConfig> {
  let asked: Promise<PublicAuthConfig> | null = null;

  async function ask(): Promise<PublicAuthConfig> {
    const { ovDesktop } = window;
    if (ovDesktop?.getPublicAuthConfig) return ovDesktop.getPublicAuthConfig();
    try {
      const response = await fetch(PUBLIC_CONFIG_ENDPOINT, {
        signal: AbortSignal.timeout(PUBLIC_CONFIG_TIMEOUT_MS),
      });
      if (response.ok) return await response.json();
      throw new Error(`Public Supabase configuration is unavailable (HTTP ${response.status}).`);
    } catch (error) {
      if ((error as Error).name === "TimeoutError") {
        throw new Error("Public Supabase configuration timed out.");
      }
      throw error;
    }
  }

  return () => {
    asked ??= ask().catch((error) => {
      asked = null;
      throw error;
    });
    return asked;
  };
}
