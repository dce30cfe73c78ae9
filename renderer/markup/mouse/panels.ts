/*
 * Joins the sections of the mouse workspace into one HTML string.
 */
import type { MouseSection } from "../../registry/families";
import { buttonsPanel } from "./buttons";
import { dpiPanel } from "./dpi";
import { hapticsPanel } from "./haptics";
import { lightingPanel } from "./lighting";
import { overviewPanel } from "./overview";
import { pollingPanel } from "./polling";

/**
 * The `Record` type demands a builder for each `MouseSection`, so a section added to the mouse
 * rail doesn't compile until it has one here. Key order is output order.
 */
const PANELS: Readonly<Record<MouseSection, () => string>> = {
  overview: overviewPanel,
  buttons: buttonsPanel,
  dpi: dpiPanel,
  polling: pollingPanel,
  haptics: hapticsPanel,
  lighting: lightingPanel,
};

/** Returns the panels of the mouse workspace. */
export function mousePanels(): string {
  return Object.values(PANELS)
    .map((panel) => panel())
    .join("\n");
}
