import type { StudioDom } from "../../core/dom";
import type { KeyboardSettings, MechanicalKeyboardConfig } from "../../devices/mechanical-manager";
import type { Capability } from "../../registry";
import type { KeyboardFirmware } from "./firmwares";

type Config = Partial<MechanicalKeyboardConfig>;

export type Setting = keyof KeyboardSettings;

/** Ids of the page's switches, sliders and lists. */
type Control = {
  [Id in keyof StudioDom]: StudioDom[Id] extends HTMLInputElement | HTMLSelectElement ? Id : never;
}[keyof StudioDom];

interface Description<Value> {
  /** Capability of the keyboards that have the setting. */
  readonly needs: Capability;
  /** Name in the activity log. */
  readonly label: string;
  /** Value for a profile whose keyboard was never read. */
  readonly neutral: Value;
  /** The setting's switch, slider or list. */
  readonly control: Control;
  /** For sleep times: returns the text of a time that isn't on the keyboard's list. */
  otherTime?(seconds: number): string;
}

/** Describes each setting, in the order in profiles. To add one, add it here and to `KeyboardSettings`. */
export const SETTINGS: { readonly [Name in Setting]-?: Description<Required<KeyboardSettings>[Name]> } = {
  nKeyRollover: { needs: "proSettings", label: "N-key rollover", neutral: true, control: "proNKeyRollover" },
  macMode: { needs: "proSettings", label: "Mac mode", neutral: false, control: "proMacMode" },
  winLock: { needs: "proSettings", label: "Win key lock", neutral: false, control: "proWinLock" },
  scanDelay: { needs: "proSettings", label: "Key delay", neutral: 3, control: "proScanDelay" },
  autoSleepTime: {
    needs: "softwareSleep",
    label: "Auto sleep",
    neutral: 0,
    control: "mechanicalSleepTime",
    otherTime: (seconds) => `${seconds} seconds`,
  },
  deepSleepTime: {
    needs: "proSettings",
    label: "Deep sleep",
    neutral: 0,
    control: "proDeepSleepTime",
    otherTime: (seconds) => `${Math.round(seconds / 60)} minutes`,
  },
};

export const SETTING_NAMES = Object.keys(SETTINGS) as readonly Setting[];

/** Returns whether the keyboard can store sleep times. The first firmware of PRO keyboards can't. */
export function storesSleepTimes(config: Config | null): boolean {
  return config?.protocol !== 1;
}

export function withoutSleepTimes<Settings extends KeyboardSettings>(settings: Settings): Settings {
  const others = { ...settings };
  for (const name of SETTING_NAMES) if (SETTINGS[name].otherTime) delete others[name];
  return others;
}

/**
 * Returns what a keyboard has reported, without sleep times that it doesn't know. Older R Series firmware always
 * reports 0, which isn't a time there.
 */
export function reported<Reported extends Config>(
  { sleepTimes }: Pick<KeyboardFirmware, "sleepTimes">,
  config: Reported,
): Reported {
  const isTime = config.autoSleepTime !== 0 || sleepTimes.some(([seconds]) => seconds === 0);
  return isTime && storesSleepTimes(config) ? config : withoutSleepTimes(config);
}

/** Returns the settings in a configuration. Those that the keyboard hasn't reported are missing. */
export function settingsIn(config: Config | null): KeyboardSettings {
  return Object.fromEntries(
    SETTING_NAMES.flatMap((name) => (config?.[name] === undefined ? [] : [[name, config[name]]])),
  );
}

/** Returns everything in a configuration except its settings. */
export function withoutSettings(config: Config | null): Config {
  const facts = { ...config };
  for (const name of SETTING_NAMES) delete facts[name];
  return facts;
}
