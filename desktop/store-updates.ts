import type { Host } from "./host";
import { KIB, runScript, type ScriptHost } from "./script-runner";

export interface StoreUpdate {
  readonly available: boolean;
  /** Empty if the Store doesn't report a version. */
  readonly version: string;
}

/** Asks the Store for an update. Throws if that fails. */
export async function checkMicrosoftStoreUpdates(
  host: ScriptHost & Pick<Host, "storeBuild">,
): Promise<StoreUpdate & { supported: boolean }> {
  if (!usesMicrosoftStoreUpdates(host)) return { available: false, version: "", supported: false };
  const output = await runScript(host, {
    name: "ov-store-update",
    timeout: 30_000,
    maxBytes: 256 * KIB,
  });
  return { ...parseMicrosoftStoreUpdateResult(output), supported: true };
}

export function usesMicrosoftStoreUpdates({
  platform,
  storeBuild,
}: Pick<Host, "platform" | "storeBuild">): boolean {
  return platform === "win32" && storeBuild;
}

/** Returns the result from the last line with text. The Store's own components may print lines before it. */
export function parseMicrosoftStoreUpdateResult(output: string): StoreUpdate {
  const lines = output.split(/\r?\n/).map((line) => line.trim());
  const { available, version } = JSON.parse(lines.findLast(Boolean) ?? "{}") ?? {};
  return {
    available: available === true,
    // Store versions have four parts, and the last one is always 0.
    version: typeof version === "string" ? version.replace(/\.0$/, "") : "",
  };
}
