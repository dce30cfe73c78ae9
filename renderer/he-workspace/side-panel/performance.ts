/*
 * Builds the strip for polling rate, deadband and a device read. Each action is wrapped so that
 * the strip is drawn again once it has finished, which brings `active` up to date with the rate in
 * state.
 */
import type { Studio } from "../../core/page";
import type { Shortcut, ShortcutStrip } from "./shortcut";

const POLL_RATES = [
  { label: "1K", rate: 1 },
  { label: "4K", rate: 4 },
  { label: "8K", rate: 8 },
] as const;

export function performanceStrip({ state, page }: Studio): ShortcutStrip {
  const withRedraw = (shortcut: Shortcut): Shortcut => ({
    ...shortcut,
    async run() {
      // Without the await, the redraw could still see the old rate. A rejected action skips the
      // redraw.
      await shortcut.run();
      page.sidePanel.renderAxisBars();
    },
  });
  const shortcuts: Shortcut[] = [
    ...POLL_RATES.map(({ label, rate }) => ({
      label,
      active: state.pollRate === rate,
      run: () => page.performance.setPollRate(rate),
    })),
    {
      label: "Zero deadband",
      run: () => page.performance.applyDeadband({ deadbandTop: 0, deadbandBottom: 0 }),
    },
    { label: "Read", run: () => page.readIn.readDevice() },
  ];
  return {
    title: "Performance shortcuts",
    label: "Device tuning",
    shortcuts: shortcuts.map(withRedraw),
  };
}
