import type { MouseSession } from "../../../devices/mouse/mouse-session";
import type { MouseSettings } from "../../../devices/mouse/mouse-settings";
import type { MouseSpec } from "../../../devices/mouse/mouse-spec";
import type { MouseContext } from "../context";
import { element } from "../elements";

type Value = boolean | number | string;

interface SliderRange {
  readonly min: number;
  readonly max: number;
  readonly step?: number;
  readonly format?: string;
}

interface Definition<Values extends readonly Value[]> {
  /** The name of the write. A later write with the same label replaces one that is still waiting. */
  readonly label: string;
  /** Controls that are written together, and the value that each shows. */
  readonly controls: {
    readonly [Place in keyof Values]: readonly [
      id: string,
      shows: (settings: MouseSettings) => Values[Place],
    ];
  };
  /** Returns whether the mouse has the setting. By default, all do. */
  readonly offered?: (settings: MouseSettings, spec: MouseSpec) => boolean;
  /** The feature to hide if the setting isn't offered. By default, the card or group around each control. */
  readonly feature?: string;
  /** Returns the slider's range, if it depends on the model. */
  readonly range?: (spec: MouseSpec) => SliderRange;
  readonly write: (session: MouseSession, values: Values) => unknown;
  /**
   * Puts the values into a copy of the settings, so that they are kept if the user leaves the page before they are
   * written.
   */
  readonly keep?: (settings: MouseSettings, values: Values) => void;
}

/** A setting of the mouse with all its controls. */
export type Setting = Definition<readonly Value[]>;

/** Returns the definition. Its type ensures that the written values match the controls. */
export function setting<const Values extends readonly Value[]>(definition: Definition<Values>): Setting {
  return definition as unknown as Setting;
}

/** Binds the controls of some settings. Returns the function that fills them, and hides those that the mouse lacks. */
export function bindSettings(
  { state, product, session, parts }: MouseContext,
  settings: readonly Setting[],
): () => void {
  for (const { label, controls, write, keep } of settings) {
    for (const [id] of controls) {
      document.getElementById(id)?.addEventListener("change", () => {
        const values = controls.map(([each]) => controlValue(each));
        const shows = (settings: MouseSettings) => {
          const changed = structuredClone(settings);
          keep?.(changed, values);
          return changed;
        };
        void parts.mutate(label, () => write(session(), values), keep && { shows });
      });
    }
  }

  return () => {
    const { spec } = product();
    for (const { controls, offered, feature, range } of settings) {
      const isOffered = offered?.(state.settings, spec) ?? true;
      if (feature) parts.setFeature(feature, isOffered);
      for (const [id, shows] of controls) {
        if (offered && !feature) parts.setSupported(id, isOffered);
        // Set the range first. Otherwise, a value outside the previous range would be cut off.
        if (range) setRange(id, range(spec));
        const value = shows(state.settings);
        parts.setControl(id, value, typeof value === "boolean" ? "checked" : "value");
      }
    }
  };
}

export function controlValue(id: string): Value {
  const control = document.getElementById(id) as HTMLInputElement | HTMLSelectElement | null;
  if (control?.type === "checkbox") return (control as HTMLInputElement).checked;
  return control?.type === "color" ? control.value : Number(control?.value);
}

/** Replaces a function that the mouse's family lacks. Its control is hidden, so this should never be called. */
export function unsupported(): never {
  throw new Error("This mouse doesn't have this setting.");
}

function setRange(id: string, { min, max, step = 1, format }: SliderRange): void {
  const slider = element(id, HTMLInputElement);
  if (!slider) return;
  Object.assign(slider, { min: String(min), max: String(max), step: String(step) });
  if (format) slider.dataset.mouseRangeFormat = format;
}
