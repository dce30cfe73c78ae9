import type { Host } from "./host";
import { KIB, runScript, type ScriptHost } from "./script-runner";

export interface StoreUpdate {
  readonly available: boolean;
  /** Empty when the Store doesn't tell. */
  readonly version: string;
}

/** Fails when the Store can't be asked. */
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

/** The last line with text counts: the Store's own components may print before it. */
export function parseMicrosoftStoreUpdateResult(output: string): StoreUpdate {
  const lines = output.split(/\r?\n/).map((line) => line.trim());
  const { available, version } = JSON.parse(lines.findLast(Boolean) ?? "{}") ?? {};
  return {
    available: available === true,
    // Store versions have four fields, the last one always 0.
    version: typeof version === "string" ? version.replace(/\.0$/, "") : "",
  };
}
