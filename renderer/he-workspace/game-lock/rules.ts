import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { WinLockSettings } from "../../core/state/he-settings";
import {
  encodeWinLockFlags,
  supportedWinLockSettings,
  type WinLockRequest,
  winLockSettingsMismatch,
  writeWinLockVerified,
} from "../../devices/he-keyboard/game-lock";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { GameLockPanel } from "./panel";

/** Changes that follow each other within this time are written together. */
const PAUSE_MS = 140;

export interface GameLockRuleWrites {
  /** Writes the switches' rules after a short pause, so that quick changes are written together. */
  queueApplyWinLock(): void;
  /** Writes these rules and leaves the others. Returns whether the keyboard has them now. */
  applyWinLock(rules: WinLockRequest, options?: { persist?: boolean }): Promise<boolean>;
  /** Returns the rules that the user has chosen, including those that aren't written yet. */
  wantedWinLock(): WinLockSettings;
}

export function createGameLockRules(
  { state, page }: Studio,
  panel: Pick<GameLockPanel, "setGameLockStatus" | "winLockPayloadFromDom" | "renderWinLockControls">,
): GameLockRuleWrites {
  let unwritten: WinLockRequest | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function applyWinLock(rules: WinLockRequest, { persist = true } = {}): Promise<boolean> {
    const desired = supportedWinLockSettings(rules);
    if (Object.keys(desired).length === 0) return false;
    panel.setGameLockStatus("Saving to keyboard…", "working");
    const held = await page.core.writeHardware("Game Lock", () =>
      page.keymap.inDeviceTurn(async (manager) => {
        const read = async () => {
          const rules = supportedWinLockSettings(await manager.getWinLock());
          state.winLock = { ...state.winLock, ...rules };
          return rules;
        };
        const write = () => writeWinLockPayload(state, manager, desired);
        try {
          return await writeWinLockVerified({ desired, write, read });
        } catch (error) {
          // Perhaps only the answer was lost, so check what the keyboard has.
          const rules = await read();
          if (winLockSettingsMismatch(desired, rules)) throw error;
          return rules;
        }
      }),
    );
    if (!held) {
      panel.setGameLockStatus("Keyboard did not confirm the change. Previous setting restored.", "error");
      return false;
    }
    panel.setGameLockStatus(
      "Rules saved; Game Lock state unchanged. Use Fn + Windows to turn it on or off.",
      "success",
    );
    if (persist) page.profiles?.saveActiveProfile();
    page.readIn.checkLater("gameLock");
    return true;
  }

  return {
    applyWinLock,
    wantedWinLock: () => ({ ...state.winLock, ...unwritten }),

    queueApplyWinLock() {
      const rules = panel.winLockPayloadFromDom();
      unwritten = rules;
      clearTimeout(timer);
      timer = setTimeout(async () => {
        await applyWinLock(rules);
        // A later change may be waiting.
        if (unwritten === rules) unwritten = null;
        panel.renderWinLockControls({ preserveStatus: true });
      }, PAUSE_MS);
    },
  };
}

/**
 * Writes Game Lock rules. Call this inside a turn on the keyboard. The keyboard takes all rules at once, so rules that
 * aren't named are sent with their known values.
 */
export async function writeWinLockPayload(
  { winLock }: Pick<StudioState, "winLock">,
  manager: HeSdkManager,
  rules: WinLockRequest,
): Promise<void> {
  const { hidProtocol } = manager;
  // The SDK's own call mixes up the two rules with Alt.
  if (hidProtocol.setPerformanceValue) {
    const all = { ...winLock, ...rules };
    await hidProtocol.setPerformanceValue(encodeWinLockFlags(all), all.is6Key);
  } else await manager.setWinLock(rules);
}
