import { clampWhole } from "../../devices/hid/bytes";
import type { ExtendedLighting, MouseLighting, MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";
import type { MouseContext } from "./context";

export interface LightingPreview {
  /** Returns the lights for the 3D view, or null if the model has none or no mouse is connected. */
  lightingPreview(): MouseLightingPreview | null;
  /** Shows the settings of the chosen effect, and the lights on the 3D model. */
  renderLighting(): void;
}

/** Sliders of the effects, and the setting that each one changes. */
export const LIGHTING_LEVEL_FIELDS = Object.freeze([
  ["tormakMouseFlowSpeed", "flowSpeed"],
  ["tormakMouseFlowBrightness", "flowBrightness"],
  ["tormakMouseBreathingSpeed", "breathingSpeed"],
  ["tormakMouseBreathingColorCount", "breathingColorCount"],
  ["tormakMouseBreathingCycleSpeed", "breathingCycleSpeed"],
  ["tormakMouseNeonSpeed", "neonSpeed"],
  ["tormakMouseBlinkSpeed", "blinkSpeed"],
  ["tormakMouseScrollSpeed", "scrollSpeed"],
  ["tormakMouseWaveSpeed", "waveSpeed"],
] as const satisfies readonly (readonly [id: string, field: keyof ExtendedLighting])[]);

type Details = Partial<ExtendedLighting>;

interface ModeLighting {
  /** The group of settings for the mode. Empty for none. */
  readonly group: string;
  preview(details: Details, lighting: MouseLighting): MouseLightingPreview;
}

const OFF: MouseLightingPreview = { effect: "off" };

/** Lighting by the mode's number. */
const TORMAK_V2_MODE_LIGHTING: readonly ModeLighting[] = [
  { group: "", preview: () => OFF },
  {
    group: "flow",
    preview: ({ flowSpeed, flowBrightness, flowDirection }) => ({
      effect: "flow",
      speed: level(flowSpeed),
      brightness: level(flowBrightness) / 4,
      reverse: Boolean(flowDirection),
    }),
  },
  {
    group: "single",
    preview: (_, { color, brightness }) => ({
      effect: "static",
      colors: [color],
      brightness: level(brightness) / 4,
    }),
  },
  {
    group: "breathing",
    preview: ({ breathingSpeed, breathingColors = [], breathingColorCount }) => ({
      effect: "breathing",
      speed: level(breathingSpeed),
      colors: breathingColors.slice(0, clampWhole(Math.floor(breathingColorCount || 1), 1, 7)),
    }),
  },
  { group: "scroll", preview: ({ scrollSpeed }) => ({ effect: "flow", speed: level(scrollSpeed) }) },
  { group: "neon", preview: ({ neonSpeed }) => ({ effect: "spectrum", speed: level(neonSpeed) }) },
  { group: "mixed", preview: ({ mixedColors = [] }) => ({ effect: "mixed", colors: mixedColors }) },
  {
    group: "flash",
    preview: ({ blinkSpeed, blinkColors = [] }) => ({
      effect: "flash",
      speed: level(blinkSpeed),
      colors: blinkColors,
    }),
  },
  {
    group: "scroll",
    preview: ({ scrollSpeed }) => ({ effect: "flow", speed: level(scrollSpeed), reverse: true }),
  },
  { group: "wave", preview: ({ waveSpeed }) => ({ effect: "wave", speed: level(waveSpeed) }) },
  { group: "", preview: () => ({ effect: "spectrum", speed: 2 }) },
  { group: "", preview: () => OFF },
];

/** Returns one of the four levels. In the factory's tables, 0 means the second one. */
function level(value: number | undefined): number {
  return Math.min(4, Math.max(1, Number(value) || 2));
}

export function tormakV2LightingGroup({ mode }: MouseLighting): string {
  return TORMAK_V2_MODE_LIGHTING[mode]?.group ?? "";
}

export function tormakV2LightingPreview({ lighting }: MouseSettings): MouseLightingPreview {
  const mode = TORMAK_V2_MODE_LIGHTING[lighting.mode];
  return lighting.state && mode ? mode.preview(lighting.extended ?? {}, lighting) : OFF;
}

/**
 * Returns the lights of the Garrow PRO. The mouse flashes the stage's color when the DPI changes, but the model always
 * shows it.
 */
export function pb318LightingPreview({
  dpiStages,
  currentDpiStage,
}: MouseSettings): MouseLightingPreview | null {
  const color = dpiStages[currentDpiStage]?.color;
  return color ? { effect: "static", colors: [color], brightness: 1 } : null;
}

export function createLightingPreview({ state, product, session, parts }: MouseContext): LightingPreview {
  function lightingPreview(): MouseLightingPreview | null {
    return session().connected ? (product().lightingPreview?.(state.settings) ?? null) : null;
  }

  return {
    lightingPreview,

    renderLighting() {
      const group = product().lightingGroup?.(state.settings.lighting);
      for (const element of document.querySelectorAll<HTMLElement>("[data-light-group]")) {
        const groups = element.dataset.lightGroup?.split(/\s+/) ?? [];
        element.hidden = group !== undefined && !groups.includes(group);
      }
      parts.showLighting(lightingPreview());
    },
  };
}
