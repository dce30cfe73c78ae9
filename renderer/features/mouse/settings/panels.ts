import type { MouseSection } from "../../../registry/families";
import type { MouseContext } from "../context";
import { bindButtonSettings } from "./buttons";
import { bindHaptics } from "./haptics";
import { bindLighting } from "./lighting";
import { bindOverview } from "./overview";
import { bindPolling } from "./polling";
import { bindSensorSettings } from "./sensor";

export interface SettingsPanels {
  /** Fills the controls of all panels, and hides those that the mouse lacks. */
  renderSettingsPanels(): void;
}

/** Functions that bind the settings on a section's panel. Each returns the function that fills them. */
const BINDERS: Readonly<Record<MouseSection, (context: MouseContext) => () => void>> = {
  overview: bindOverview,
  buttons: bindButtonSettings,
  dpi: bindSensorSettings,
  polling: bindPolling,
  haptics: bindHaptics,
  lighting: bindLighting,
};

export function createSettingsPanels(context: MouseContext): SettingsPanels {
  const panels = Object.values(BINDERS).map((bind) => bind(context));
  return {
    renderSettingsPanels() {
      for (const render of panels) render();
    },
  };
}
