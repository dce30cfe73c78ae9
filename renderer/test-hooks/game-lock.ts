/*
 * Runs `applyWinLock` against scripted keyboards that keep the rules in a local variable, and
 * reports what the page makes of their answers. One check stores the rules as bits of a number,
 * the other as an object. Both run inside `onKeyboard`, which puts the page's connection and rules
 * back afterwards, so each check has to set its own manager, device info and starting rules.
 */
import type { GameLockRules } from "../devices/he-keyboard/sdk-types";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { scriptedManager } from "./scripted-manager";

/** The firmware's bit for each rule. */
const FIRMWARE_BITS = { lockWin: 1, lockShiftTab: 2, lockAltF4: 4, lockAltTab: 8 } as const;

type Shortcut = keyof typeof FIRMWARE_BITS;

export function gameLockHooks(context: TestHooksContext) {
  const { state, dom, applyWinLock } = context;
  const noRules = (): GameLockRules => ({ ...context.DEFAULT_PROFILE_WIN_LOCK });

  async function onKeyboard<Result>(run: () => Promise<Result>): Promise<Result> {
    const restore = keepFields(state, "manager", "connected", "deviceInfo", "winLock");
    state.connected = true;
    try {
      return await run();
    } finally {
      // The fields are restored even if `run` throws, and the controls are drawn only after that,
      // so they show the restored rules.
      restore();
      context.renderWinLockControls();
    }
  }

  return {
    /** Writes each rule alone. Returns false if the keyboard blocked anything else. */
    verifyGameLockRoundTrip: () =>
      onKeyboard(async () => {
        let flags = 0;
        // With flags of 4, `lockAltF4` is blocked and the other three aren't: 4 & 4 is 4, but 4 &
        // 1, 4 & 2 and 4 & 8 are 0.
        const blocks = (rule: Shortcut) => (flags & FIRMWARE_BITS[rule]) !== 0;
        state.deviceInfo = { lockKeyEnable: false, isAllAnd6KeySwitch: false };
        state.manager = scriptedManager(
          {
            getWinLock: async () => ({
              lockWin: blocks("lockWin"),
              lockShiftTab: blocks("lockShiftTab"),
              lockAltF4: blocks("lockAltF4"),
              lockAltTab: blocks("lockAltTab"),
              is6Key: false,
            }),
          },
          {
            async setPerformanceValue(value) {
              flags = value;
            },
          },
        );
        const confirmed = { lockWin: false, lockShiftTab: false, lockAltTab: false, lockAltF4: false };
        for (const rule of Object.keys(confirmed) as Shortcut[]) {
          // Starting from 0 keeps the previous rule's bit from counting for this one.
          flags = 0;
          state.winLock = noRules();
          confirmed[rule] = await applyWinLock({ [rule]: true }, { persist: false });
        }
        return confirmed;
      }),

    /** With `ignoreWrite`, the keyboard accepts the rule but doesn't store it. */
    verifyGameLockWrite: ({ ignoreWrite = false } = {}) =>
      onKeyboard(async () => {
        let held = noRules();
        state.deviceInfo = { lockKeyEnable: true, isAllAnd6KeySwitch: true };
        state.winLock = noRules();
        state.manager = scriptedManager({
          async setWinLock(rules) {
            // The answer is a success either way, so only reading the rules back can reveal that
            // nothing was stored.
            if (!ignoreWrite) held = { ...held, ...rules };
            return { success: true };
          },
          getWinLock: async () => ({ ...held }),
        });
        context.renderWinLockControls();
        const applied = await applyWinLock({ lockWin: true }, { persist: false });
        return {
          applied,
          hardware: { ...held },
          state: { ...state.winLock },
          status: dom.gameLockStatus.textContent ?? "",
          tone: dom.gameLockStatus.dataset.tone ?? "",
        };
      }),
  };
}
