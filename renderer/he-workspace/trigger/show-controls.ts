import type { PageFunctions } from "../../core/page";
import type { StagedTrigger } from "./draft";
import { TRIGGER_MODE_RAPID_DUAL, triggerModeLabel } from "./settings";

/** Controls that the panel and the tuner next to the key both have. */
export interface TriggerControls {
  readonly presets: HTMLElement;
  readonly modes: HTMLElement;
  /** See `followArrows`. */
  readonly settleModes: () => void;
  readonly travel: HTMLInputElement;
  readonly distance: HTMLInputElement;
}

type Page = Pick<PageFunctions, "ranges"> & {
  readonly trigger: Pick<PageFunctions["trigger"], "triggerRaw">;
};

/** Returns whether the user can set the distance. Only Dual RT has one. */
export function hasSeparateThreshold({ mode, mixed }: StagedTrigger): boolean {
  return mode === TRIGGER_MODE_RAPID_DUAL && !mixed.has("mode");
}

/** Updates the controls. `enabled` is true if there is a key to set. */
export function showTriggerControls(
  page: Page,
  controls: TriggerControls,
  staged: StagedTrigger,
  enabled: boolean,
): void {
  const { mode, travel, interval1, mixed } = staged;

  for (const preset of controls.presets.querySelectorAll<HTMLElement>("[data-travel-mm]")) {
    const { travelMm, resetMm } = preset.dataset;
    const isStaged =
      mode === TRIGGER_MODE_RAPID_DUAL &&
      travel === page.trigger.triggerRaw(Number(travelMm)) &&
      interval1 === page.trigger.triggerRaw(Number(resetMm));
    preset.classList.toggle("is-active", isStaged && mixed.size === 0);
  }

  const mixedModes = mixed.has("mode");
  controls.modes.classList.toggle("is-mixed", mixedModes);
  controls.modes.ariaLabel = `Trigger mode, ${mixedModes ? "mixed selection" : triggerModeLabel(mode)}`;
  for (const choice of controls.modes.querySelectorAll<HTMLButtonElement>("[data-trigger-mode]")) {
    const isChosen = !mixedModes && Number(choice.dataset.triggerMode) === mode;
    choice.classList.toggle("is-active", isChosen);
    choice.ariaChecked = String(isChosen);
    choice.disabled = !enabled;
  }
  controls.settleModes();

  showSlider(page, controls.travel, enabled, mixed.has("travel"));
  showSlider(page, controls.distance, enabled && hasSeparateThreshold(staged), mixed.has("interval1"));
}

/** Updates a slider. `mixed` is true if its keys have different values. */
export function showSlider(
  { ranges }: Pick<PageFunctions, "ranges">,
  slider: HTMLInputElement,
  enabled: boolean,
  mixed: boolean,
): void {
  slider.disabled = !enabled;
  ranges.updateRangeProgress(slider);
  const parts = ranges.enhanceRangeField(slider);
  parts?.field.classList.toggle("is-disabled", !enabled);
  parts?.field.classList.toggle("is-mixed", mixed);
  if (!mixed) return;
  parts?.output.replaceChildren("Mixed");
  slider.setAttribute("aria-valuetext", "Mixed values");
}
