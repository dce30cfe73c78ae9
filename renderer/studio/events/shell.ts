import type { Studio } from "../core/page";

/** What belongs to no single workspace: the Linux set-up, and lists that close when something else is used. */
export function bindShellEvents({ dom, page }: Studio): void {
  const { linuxSetup, selects } = page;

  const clicks: [element: HTMLElement | null, action: (event: MouseEvent) => void][] = [
    [dom.linuxSetupButton, linuxSetup.openLinuxSetup],
    [dom.closeLinuxSetupButton, () => linuxSetup.closeLinuxSetup()],
    [dom.copyLinuxSetupButton, linuxSetup.copyLinuxSetupCommand],
    [
      dom.linuxSetupOverlay,
      ({ target }) => {
        if (target === dom.linuxSetupOverlay) linuxSetup.closeLinuxSetup();
      },
    ],
  ];
  for (const [element, action] of clicks) element?.addEventListener("click", action);

  document.addEventListener("click", (event) => {
    // The path as it was at the click: a redrawn list would count as outside by now.
    const inside = event
      .composedPath()
      .some((node) => node instanceof Element && node.matches(".enhanced-select"));
    if (!inside) selects.close();
  });
  document.addEventListener("keydown", ({ key }) => {
    if (key !== "Escape") return;
    selects.close();
    linuxSetup.closeLinuxSetup();
  });
}
