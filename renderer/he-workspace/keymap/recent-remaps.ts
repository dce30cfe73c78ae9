import type { StudioState } from "../../core/state";
import { type MappedKey, RECENT_REMAP_LIMIT, RECENT_REMAP_STORAGE_KEY } from "../../core/state/keys";
import { writeStored } from "../../core/stored";

/** Moves an action to the top of the recently used ones. Controls of game controllers have their own panel. */
export function rememberRemapTarget(
  state: Pick<StudioState, "recentRemapCodes">,
  { code, gamepadMode }: Pick<MappedKey, "code" | "gamepadMode">,
): void {
  if (!code || gamepadMode) return;
  const others = state.recentRemapCodes.filter((other) => other !== code);
  state.recentRemapCodes = [code, ...others].slice(0, RECENT_REMAP_LIMIT);
  writeStored(RECENT_REMAP_STORAGE_KEY, state.recentRemapCodes);
}
