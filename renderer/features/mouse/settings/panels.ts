import type { MouseContext } from "../context";

export interface SettingsPanels {
  /** Fills the controls of all panels, and hides those that the mouse lacks. */
  renderSettingsPanels(): void;
}

interface PanelFile {
  /** Binds the settings on a section's panel. Returns the function that fills them. */
  bindPanel(context: MouseContext): () => void;
}

/** One file for each section with settings. New files are found automatically. */
const FILES = Object.values(import.meta.glob<PanelFile>("./panels/*.ts", { eager: true }));

export function createSettingsPanels(context: MouseContext): SettingsPanels {
  const panels = FILES.map(({ bindPanel }) => bindPanel(context));
  return {
    renderSettingsPanels() {
      for (const render of panels) render();
    },
  };
}
