import type { Studio } from "../../studio/core/page";
import { createGameLockLatch, type GameLockLatch } from "./latch";
import { createGameLockPanel, type GameLockPanel } from "./panel";
import { createGameLockRules, type GameLockRuleWrites } from "./rules";

export interface GameLock extends GameLockLatch, GameLockPanel, GameLockRuleWrites {}

/** Shortcuts that the keyboard blocks while someone plays. */
export function createGameLock(studio: Studio): GameLock {
  return { ...createGameLockLatch(studio), ...createGameLockPanel(studio), ...createGameLockRules(studio) };
}
