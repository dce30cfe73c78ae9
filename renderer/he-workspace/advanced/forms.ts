import type { Studio } from "../../core/page";
import { advancedRemapForMode } from "../../devices/he-keyboard/advanced-remaps";
import type { AdvancedKeyPayload, DepthBinding, SdkKey } from "../../devices/he-keyboard/sdk-types";
import { findKeyByCode } from "../keys/library";
import { readNumberInput } from "../keys/number-inputs";
import { toSdkKey } from "../keys/sdk-keys";

/** Types of advanced keys that can be written. They share one pool of slots. */
export type AdvancedMode = "DKS" | "MT" | "TGL" | "RS";
export const ADVANCED_MODES: readonly AdvancedMode[] = ["DKS", "MT", "TGL", "RS"];

/** The controls of one type of advanced key. Controls that the type doesn't need are missing. */
export interface AdvancedForm {
  readonly mode: AdvancedMode;
  readonly label: string;
  readonly drawer: HTMLDetailsElement;
  readonly keyA: HTMLSelectElement;
  readonly keyB: HTMLSelectElement | null;
  /** In units of 10 ms */
  readonly duration: HTMLInputElement | null;
  /** Press start, press end, release start, release end */
  readonly travel: readonly HTMLInputElement[];
  readonly slot: HTMLInputElement;
  readonly summary: HTMLElement;
}

const TRAVEL_FIELDS = ["pressStart", "pressEnd", "releaseStart", "releaseEnd"];

/** The keys that are chosen in the selects at first. */
export const ADVANCED_KEY_DEFAULTS: Readonly<Record<AdvancedMode, readonly [keyA: string, keyB: string]>> = {
  DKS: ["KeyA", "KeyB"],
  MT: ["KeyA", "ControlLeft"],
  TGL: ["KeyA", "KeyB"],
  RS: ["KeyA", "KeyD"],
};

export function collectAdvancedForms(section: HTMLElement): AdvancedForm[] {
  return ADVANCED_MODES.map((mode) => {
    const remap = advancedRemapForMode(mode);
    const drawer = section.querySelector(`[data-advanced-remap="${remap?.id}"]`) as HTMLDetailsElement;
    const field = <Control extends Element>(name: string) =>
      drawer.querySelector<Control>(`[data-advanced-field="${name}"]`);
    return {
      mode,
      label: remap?.label ?? mode,
      drawer,
      keyA: field("keyA") as HTMLSelectElement,
      keyB: field("keyB"),
      duration: field("duration"),
      travel: TRAVEL_FIELDS.flatMap((name) => field<HTMLInputElement>(name) ?? []),
      slot: field("slot") as HTMLInputElement,
      summary: drawer.querySelector("[data-advanced-summary]") as HTMLElement,
    };
  });
}

/** Returns the actions of a DKS from Studio. It presses one key at the first travel point, the other at the second. */
export function depthBindings(keys: readonly SdkKey[]): DepthBinding[] {
  return keys.map((key, slot) => ({ slot, key, steps: [0, 1, 2, 3].map((point) => Number(point === slot)) }));
}

/** Returns what to save for a form's settings, or null if no key is chosen. */
export function advancedPayload({ state, page }: Studio, form: AdvancedForm): AdvancedKeyPayload | null {
  const sdkKey = (code = ""): SdkKey | null => {
    const key = findKeyByCode(state, code);
    return key && toSdkKey(page.core.sdkExports(), key);
  };
  const first = sdkKey(form.keyA.value);
  if (!first) return null;
  const second = sdkKey(form.keyB?.value) ?? first;
  if (form.mode === "DKS") {
    return {
      travelPoints: form.travel.map(({ value }) => Number(value)),
      bindings: depthBindings([first, second]),
    };
  }
  if (form.mode === "TGL") return { keys: [first] };
  return { keys: [first, second], ...(form.duration && { duration: readNumberInput(form.duration) }) };
}
