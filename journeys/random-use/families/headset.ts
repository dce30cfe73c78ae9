/*
 * Describes the settings that random steps change on a headset. `toggle` and `slider` make the
 * page's side of a setting, and a `Place` adds how to read the value from the profile and from
 * where it takes effect. That is the headset's own memory for the two sound features, but Windows
 * for the microphone and the equalizer. The preset has no value of its own and is followed through
 * the settings that it changes.
 */
import type { ProfileData } from "../../../renderer/core/state/profiles";
import { inWindows } from "../page/windows";
import type { Family, Setting } from "./family";

interface StoredHeadset {
  features: Record<string, unknown>;
  output: { enabled: boolean; volume: number } | null;
  input: { enabled: boolean; volume: number } | null;
  equalizer: { enabled: boolean; bands: number[] } | null;
}
/**
 * Undefined for a profile without headset data, so the readers below use optional chaining.
 */
const inProfile = ({ ovCorda }: ProfileData) => ovCorda as StoredHeadset | undefined;

type Place = Pick<Setting, "stored" | "held">;

function toggle(at: string, control: string, { stored, held }: Place): Setting {
  return {
    at,
    options: { on: true, off: false },
    async choose(hands, option) {
      // The page reads Windows when a section opens.
      await hands.until(() => hands.seen(`${control}:enabled`).length > 0, 1000);
      hands.flip(control, option === "on");
    },
    // Reads the switch straight from the document; undefined if the control isn't there.
    shown: () => document.querySelector<HTMLInputElement>(control)?.checked,
    stored,
    held,
  };
}

function slider(at: string, control: string, levels: readonly number[], { stored, held }: Place): Setting {
  return {
    at,
    options: Object.fromEntries(levels.map((level) => [level, level])),
    choose: (hands, option) => hands.type(control, option),
    // Gives NaN while the control is missing, which equals no level.
    shown: () => Number(document.querySelector<HTMLInputElement>(control)?.value),
    stored,
    held,
  };
}

const feature = (name: string, id: number): Place => ({
  stored: (data) => inProfile(data)?.features[name],
  // The first value stored under the feature's id is 1 while it is on. The memory must have an
  // entry for the id, or this throws.
  held: (memory) => memory[id][0] === 1,
});

/**
 * Bands count from 0, so the "third band" is number 2.
 */
const band = (number: number): Setting =>
  slider("Equalizer", `[data-corda-eq-band="${number}"]`, [-7, 0, 12], {
    stored: (data) => inProfile(data)?.equalizer?.bands[number],
    held: () => inWindows(({ equalizer }) => equalizer.bands[number]),
  });

const SETTINGS: Readonly<Record<string, Setting>> = {
  "virtual 7.1": toggle("Sound", "#ovCordaSurroundToggle", feature("surround", 2)),
  "AI noise reduction": toggle("Microphone", "#ovCordaAiNrToggle", feature("aiNoiseReduction", 14)),
  // Users change the volume outside of the studio too, so Windows may have another one than the profile.
  volume: slider("Sound", "#ovCordaOutputVolume", [20, 45], {
    stored: (data) => inProfile(data)?.output?.volume,
    held: () => undefined,
  }),
  "microphone's volume": slider("Microphone", "#ovCordaInputVolume", [30, 75], {
    stored: (data) => inProfile(data)?.input?.volume,
    held: () => inWindows(({ endpoints }) => endpoints.capture.volume),
  }),
  microphone: toggle("Microphone", "#ovCordaInputMute", {
    stored: (data) => inProfile(data)?.input?.enabled,
    // The setting is on while the microphone can be heard, so the muted flag from Windows is
    // reversed.
    held: () => inWindows(({ endpoints }) => !endpoints.capture.muted),
  }),
  equalizer: toggle("Equalizer", "#ovCordaEqEnabled", {
    stored: (data) => inProfile(data)?.equalizer?.enabled,
    held: () => inWindows(({ equalizer }) => equalizer.enabled),
  }),
  "first band": band(0),
  "third band": band(2),
  "equalizer's preset": {
    at: "Equalizer",
    options: { Bass: undefined },
    sets: { equalizer: true, "first band": 8, "third band": 5 },
    // The preset moves the bands to 8 and 5, values that the band settings never choose
    // themselves.
    choose: (hands) => hands.tap("[data-corda-eq-preset=bass]"),
    stored: () => undefined,
    held: () => undefined,
  },
};

export const HEADSETS: Family = {
  models: { OVCORDA: { title: "OV Corda" } },
  settings: () => SETTINGS,
  faults: ["lose-reply", "lose-request", "late-reply", "double-reply", "refuse-write", "ignore-write"],
  presses: { "volume-up": [] },
  shownModel(hands) {
    const isOpen = hands.seen("#ovCordaWorkspace").length > 0;
    // The badge counts only while the workspace is open. Otherwise the answer is an empty text,
    // meaning no model.
    return isOpen && document.querySelector("#ovCordaConnectionBadge.is-connected") ? "OVCORDA" : "";
  },
};
