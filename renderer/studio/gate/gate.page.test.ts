/*
 * Checks the gate's phases, focus, cross-fade and chooser cues on a test page. Fake timers let
 * each test stop just before and just after a delay ends. The helpers read the state from the
 * body's data attributes and class names, where the gate keeps it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestPage } from "../test/page";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const phase = () => [document.body.dataset.gatePhase, document.body.dataset.gatePulse];
const shown = () =>
  [...document.body.classList].filter((name) => name.includes("visible") || name.includes("open"));

test("the ripple runs while the user chooses a device, then settles; a later message restarts that", () => {
  const { page, dom } = openTestPage();
  const button = dom.gateConnectButton;

  page.gate.setGateState("connecting", "Opening device chooser", true);
  expect(phase()).toEqual(["connecting", "active"]);
  expect([button.disabled, button.classList.contains("is-loading")]).toEqual([true, false]);

  page.gate.setGateState("connecting", "Reading VE75VIRADU");
  expect(phase()).toEqual(["connecting", "settling"]);
  expect(dom.gateStatus.textContent).toBe("Reading RI75 RO");
  expect([button.disabled, button.dataset.busyLabel]).toEqual([true, "Connecting to keyboard"]);

  // The error arrives 700 ms into the 760 ms settling and starts it afresh, so it takes another
  // 700 + 60 ms to become idle.
  vi.advanceTimersByTime(700);
  page.gate.setGateState("error", "Connection failed");
  expect([button.disabled, button.dataset.busyLabel]).toEqual([false, undefined]);
  vi.advanceTimersByTime(700);
  expect(phase()).toEqual(["error", "settling"]);
  vi.advanceTimersByTime(60);
  expect(phase()).toEqual(["error", "idle"]);
});

test("after a failed connection, its button gets the focus back, unless something else has it", () => {
  const { page, dom } = openTestPage();
  for (const [focused, expected] of [
    [null, dom.gateConnectButton],
    [dom.linuxSetupButton, dom.linuxSetupButton],
  ] as const) {
    // A hidden button can't take focus, which the second case needs.
    dom.linuxSetupButton.hidden = false;
    dom.gateConnectButton.focus();
    page.gate.setGateState("connecting", "Opening device chooser", true);
    // Drops the focus explicitly, so that the first case starts the error with nothing focused.
    (document.activeElement as HTMLElement).blur();
    focused?.focus();
    page.gate.setGateState("error", "Connection failed");
    expect(document.activeElement).toBe(expected);
  }
});

test("the gate fades to the rest of Studio, and going back during that returns to the gate", () => {
  const { page } = openTestPage();
  page.gate.enterStudio();
  vi.advanceTimersByTime(519);
  expect(shown()).toEqual(["is-gate-visible", "is-studio-open"]);
  // The second call cancels the first timer 1 ms before its end, so the fade needs a whole 520 ms
  // from here.
  page.gate.enterStudio();
  vi.advanceTimersByTime(519);
  expect(shown()).toEqual(["is-gate-visible", "is-studio-open"]);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual(["is-studio-open"]);

  page.gate.showConnectGate();
  page.gate.enterStudio();
  vi.advanceTimersByTime(300);
  page.gate.showConnectGate("Keyboard disconnected");
  // This passes the moment, 520 ms after entering, when an uncancelled timer would have hidden the
  // gate.
  vi.advanceTimersByTime(600);
  expect(shown()).toEqual(["is-gate-visible"]);
  expect(phase()).toEqual(["idle", "idle"]);
});

test("the cue for the mode switch disappears after the last call, the one for the firmware dialog after the first", () => {
  const { page, dom } = openTestPage();
  const hidden = () => [dom.gamepadHidChooserBeacon.hidden, dom.firmwareHidChooserBeacon.hidden];
  const settle = () => {
    page.gate.settleGamepadHidChooserBeacon();
    page.gate.settleFirmwareHidChooserBeacon();
  };
  // Settling cues that were never shown must leave them hidden.
  settle();
  vi.runAllTimers();
  expect(hidden()).toEqual([true, true]);

  page.gate.showGamepadHidChooserBeacon();
  page.gate.showFirmwareHidChooserBeacon();
  settle();
  vi.advanceTimersByTime(500);
  settle();
  // At 780 ms the firmware cue ends, counted from its first settle. The gamepad cue was restarted
  // at 500 ms and lasts until 1280 ms.
  vi.advanceTimersByTime(280);
  expect(hidden()).toEqual([false, true]);
  vi.advanceTimersByTime(500);
  expect(hidden()).toEqual([true, true]);
});
