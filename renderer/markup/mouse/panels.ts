import { buttonsPanel } from "./buttons";
import { dpiPanel } from "./dpi";
import { hapticsPanel } from "./haptics";
import { lightingPanel } from "./lighting";
import { overviewPanel } from "./overview";
import { pollingPanel } from "./polling";

/** Returns the panels of the mouse workspace, in the order of their sections. */
export function mousePanels(): string {
  return [overviewPanel, buttonsPanel, dpiPanel, pollingPanel, hapticsPanel, lightingPanel]
    .map((panel) => panel())
    .join("\n");
}
