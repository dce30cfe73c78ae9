/*
 * Draws the Game Lock drawer and reads its five switches back. A render combines the host
 * platform, what the keyboard reports and the wanted rules: it sets the switches first and derives
 * part of the texts from them. Reading goes the other way, from the checkboxes to a complete
 * settings object. Because the rules come from `wantedWinLock`, a redraw keeps choices that
 * haven't reached the keyboard yet.
 */
import type { Studio } from "../../core/page";
import type { WinLockSettings } from "../../core/state/he-settings";
import { setText } from "../../core/texts";
import {
  detectGameLockPlatform,
  gameLockCapabilities,
  gameLockPlatformCopy,
  gameLockPlatformSupported,
} from "../../devices/he-keyboard/game-lock";
import type { GameLockRuleWrites } from "./rules";

type Tone = "idle" | "working" | "success" | "error";

export interface GameLockPanel {
  /** Returns this computer's system. Game Lock only works on some. */
  hostPlatform(): string;
  /** `preserveStatus` keeps the message about the last change. */
  renderWinLockControls(options?: { preserveStatus?: boolean }): void;
  setGameLockStatus(message: string, tone?: Tone): void;
  winLockPayloadFromDom(): WinLockSettings;
}

/** `wantedWinLock` returns the rules that the user has chosen, written or not. */
export function createGameLockPanel(
  { state, dom }: Studio,
  wantedWinLock: GameLockRuleWrites["wantedWinLock"],
): GameLockPanel {
  const switches = {
    lockWin: dom.lockWinToggle,
    lockShiftTab: dom.lockShiftTabToggle,
    lockAltTab: dom.lockAltTabToggle,
    lockAltF4: dom.lockAltF4Toggle,
    is6Key: dom.sixKeyToggle,
  };

  // Evaluated on each call, so a changed override takes effect at the next render.
  const hostPlatform = () => state.gameLockPlatformOverride ?? detectGameLockPlatform(navigator);

  function setGameLockStatus(message: string, tone: Tone = "idle"): void {
    setText(dom.gameLockStatus, message);
    dom.gameLockStatus.dataset.tone = tone;
  }

  /** Keeps the drawer closed on systems that Game Lock doesn't work on. */
  function holdDrawer(supported: boolean): void {
    dom.gameLockWindowsOnly.hidden = supported;
    // The drawer's event handlers look at this class to refuse a click on the summary and to shut
    // the drawer again if something else opens it.
    dom.gameLockDrawer.classList.toggle("is-platform-locked", !supported);
    if (!supported) dom.gameLockDrawer.open = false;
  }

  function enable(toggle: HTMLInputElement, enabled: boolean): void {
    toggle.disabled = !enabled;
    toggle.closest(".game-lock-shortcut-row")?.classList.toggle("is-disabled", !enabled);
  }

  return {
    hostPlatform,
    setGameLockStatus,

    // Includes disabled switches too, since they keep their checked state. The result therefore
    // names all five rules, not just the one that changed.
    winLockPayloadFromDom: () => ({
      lockWin: switches.lockWin.checked,
      lockShiftTab: switches.lockShiftTab.checked,
      lockAltTab: switches.lockAltTab.checked,
      lockAltF4: switches.lockAltF4.checked,
      is6Key: switches.is6Key.checked,
    }),

    renderWinLockControls({ preserveStatus = false } = {}) {
      const platform = hostPlatform();
      const copy = gameLockPlatformCopy(platform);
      const supported = gameLockPlatformSupported(platform);
      const { ready, gameLockActive, rolloverSwitch } = gameLockCapabilities(state.deviceInfo);
      const active = ready && gameLockActive;

      // The six-key limit is taken out because it isn't a shortcut. It depends on `rolloverSwitch`
      // alone, so it can be changed while Game Lock is off.
      const { is6Key: sixKey, ...shortcuts } = switches;
      const wanted = wantedWinLock();
      // This has to come before `blocks` below, which reads the checkboxes and not the settings.
      for (const [rule, toggle] of Object.entries(switches)) {
        toggle.checked = Boolean(wanted[rule as keyof WinLockSettings]);
      }
      for (const toggle of Object.values(shortcuts)) enable(toggle, active);
      enable(sixKey, rolloverSwitch);
      dom.gameLockRolloverGroup.hidden = !rolloverSwitch;

      setText(dom.gameLockPlatformBadge, copy.badge);
      setText(dom.lockWinLabel, copy.systemKey);
      setText(dom.lockAltTabHint, copy.altTabHint);
      setText(dom.lockAltF4Hint, copy.altF4Hint);
      dom.gameLockActivation.dataset.active = String(active);
      setText(dom.gameLockActivationTitle, active ? "Game Lock active" : "Game Lock inactive");
      // With only `is6Key` on, this is false and the hint still asks the user to choose what to
      // block.
      const blocks = Object.values(shortcuts).some(({ checked }) => checked);
      const effect = blocks ? "Rules below are active" : "Choose below what to block";
      setText(
        dom.lockWinHint,
        active ? `${effect} · press Fn + Win to turn off` : "Press Fn + Win on the keyboard to activate",
      );
      setText(
        dom.gameLockShortcutSupport,
        active ? "Game Lock rules active" : "Press Fn + Win to activate Game Lock before editing rules",
      );
      holdDrawer(supported);
      const latch = active ? "On · Fn + Win" : "Off · Fn + Win";
      setText(dom.gameLockSummary, supported ? (ready ? latch : "Checking keyboard") : "Windows only");
      // A redraw right after a write passes `preserveStatus`, or the message about its success or
      // failure would vanish at once.
      if (!preserveStatus) setGameLockStatus("");
    },
  };
}
