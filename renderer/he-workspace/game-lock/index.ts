/*
 * Wires the parts of Game Lock together and exposes a few of their methods as one object. The
 * panel asks the rules what to show and the rules ask the panel to redraw, so one of them has to
 * reach the other late.
 */
import type { Studio } from "../../core/page";
import { bindGameLockControls } from "./controls";
import { createGameLockLatch, type GameLockLatch } from "./latch";
import { createGameLockPanel, type GameLockPanel } from "./panel";
import { createGameLockRules, type GameLockRuleWrites } from "./rules";

export interface GameLock
  extends GameLockLatch,
    Pick<GameLockPanel, "hostPlatform" | "renderWinLockControls">,
    Pick<GameLockRuleWrites, "applyWinLock"> {}

/** Creates Game Lock: shortcuts that the keyboard blocks during games. */
export function createGameLock(studio: Studio): GameLock {
  const latch = createGameLockLatch(studio);
  // `rules` isn't assigned yet at this point. The function reads it only when called, so the panel
  // mustn't render before the next line has run.
  const panel: GameLockPanel = createGameLockPanel(studio, () => rules.wantedWinLock());
  const rules = createGameLockRules(studio, panel);
  bindGameLockControls(studio, latch, rules);
  return {
    ...latch,
    hostPlatform: panel.hostPlatform,
    renderWinLockControls: panel.renderWinLockControls,
    applyWinLock: rules.applyWinLock,
  };
}
