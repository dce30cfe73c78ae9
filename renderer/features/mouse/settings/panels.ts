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

export function createSettingsPanels(context: MouseContext): SettingsPanels {
  const panels = [
    bindOverview(context),
    bindButtonSettings(context),
    bindSensorSettings(context),
    bindPolling(context),
    bindHaptics(context),
    bindLighting(context),
  ];
  return {
    renderSettingsPanels() {
      for (const render of panels) render();
    },
  };
}
