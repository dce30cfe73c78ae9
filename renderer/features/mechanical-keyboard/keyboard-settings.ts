import type { KeyboardSettings, MechanicalKeyboardConfig } from "../../devices/mechanical-manager";
import type { KeyboardFirmware } from "./firmwares";

type Config = Partial<MechanicalKeyboardConfig>;

export const SETTING_NAMES = [
  ...(["nKeyRollover", "macMode", "winLock", "scanDelay"] as const),
  ...(["autoSleepTime", "deepSleepTime"] as const),
] satisfies (keyof KeyboardSettings)[];

/** Returns whether the keyboard can store sleep times. The first firmware of PRO keyboards can't. */
export function storesSleepTimes(config: Config | null): boolean {
  return config?.protocol !== 1;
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
  if (isTime && storesSleepTimes(config)) return config;
  const { autoSleepTime: _, deepSleepTime: __, ...others } = config;
  return others as Reported;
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
