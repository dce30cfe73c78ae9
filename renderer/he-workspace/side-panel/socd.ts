/*
 * Builds the strip of SOCD buttons. Each one returns its outcome for the button to show, and the
 * writes pass `QUIET` so that they don't redraw the strip meanwhile. A ready-made pair goes
 * through the editor: find a slot, stage the rule, then save it.
 */
import type { Studio } from "../../core/page";
import type { Shortcut, ShortcutStrip } from "./shortcut";

/** The strip is drawn again after the button has shown its result. */
const QUIET = { renderShortcuts: false };

const PAIRS = [
  { label: "WASD", rule: { key1: "KeyA", key2: "KeyD", slot: 0, mode: 0 } },
  { label: "Arrows", rule: { key1: "ArrowLeft", key2: "ArrowRight", slot: 1, mode: 0 } },
] as const;

export function socdStrip({ state, dom, page }: Studio): ShortcutStrip {
  const { socdPower } = state;
  const setPower = (enabled: boolean) => {
    dom.socdPowerToggle.checked = enabled;
    return page.socd.applySocdPower(enabled, QUIET);
  };
  const shortcuts: Shortcut[] = [
    { label: "Read", run: () => page.socd.readSocd() },
    { label: "Enable", active: socdPower, run: () => setPower(true) },
    { label: "Disable", active: !socdPower, run: () => setPower(false) },
    { label: "Clear", question: "Delete all rules?", run: () => page.socd.clearSocd(QUIET) },
    ...PAIRS.map(({ label, rule }) => ({
      label,
      run() {
        // With A/D already in slot 3, WASD reuses 3. Otherwise it takes 0, or the lowest free slot
        // if 0 holds another pair.
        const slot = page.socd.slotForSocdPair(rule.key1, rule.key2, rule.slot);
        if (slot === null) return false;
        page.socd.stageSocdRule({ ...rule, slot });
        // Staging redraws the editor and sets the switch back to the power in state, so it must be
        // turned on after that: `applySocd` reads the switch.
        dom.socdPowerToggle.checked = true;
        return page.socd.applySocd(QUIET);
      },
    })),
  ];
  return {
    title: "SOCD shortcuts",
    label: socdPower ? "Resolver enabled" : "Resolver disabled",
    shortcuts: shortcuts.map((shortcut) => ({ ...shortcut, feedback: true })),
  };
}
