/*
 * Lists the mechanical keyboards by model, each with its title, firmware and the limits and effect
 * numbers of its lights. The firmware objects know how to read a keyboard's memory, while the
 * interfaces at the end describe the same facts as profiles store them. Brightness, speed and
 * effect numbers differ between boards, so code that uses them should take them from the board's
 * entry.
 */
import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Family } from "./family";
import { type Entry, type Firmware, PRO, R_PRO, R_SERIES, VIA, WIRELESS_R_PRO } from "./mechanical-memory";

/** The mechanical keyboards that are used at random, and what their profiles store. */

export interface LightFacts {
  brightest: number;
  fastest: number;
  /** Some effects, with their numbers. */
  effects: Readonly<Record<string, number>>;
  /** True if a chosen color doesn't change the effect to Static. */
  colorKeepsEffect?: boolean;
}

export interface Board {
  title: string;
  links?: Family["models"][string]["links"];
  firmware: Firmware;
  light: LightFacts;
  /** The light around the knob, along the edge or behind the logo. */
  accent?: LightFacts;
}

/**
 * Effect numbers hold for one kind of light only: Rainbow is 2 here but 1 in the accent's table
 * below.
 */
const PRO_EFFECTS = { Static: 4, Breathing: 3, Reactive: 14, Rainbow: 2, "Per-key": 253 };
const ACCENT_EFFECTS = { Static: 4, Breathing: 3, Rainbow: 1 };
/**
 * The R Series boards share Static and Breathing, their limits and firmware. The given effects are
 * spread last, so they add to the shared two and would replace one of the same name. Without
 * `links`, a board gets a single link with no special properties.
 */
const rSeries = (title: string, effects: LightFacts["effects"], links: Board["links"] = [{}]): Board => ({
  title,
  links,
  firmware: R_SERIES,
  light: { brightest: 4, fastest: 4, effects: { Static: 1, Breathing: 2, ...effects } },
});
const CABLE_AND_RECEIVER = [{}, { link: "receiver" }];

/** A run uses neighbors in this table, so these have different firmwares. */
export const BOARDS: Readonly<Record<string, Board>> = {
  OV75PROV2: {
    title: "OV75 Pro V2",
    firmware: PRO,
    light: { brightest: 85, fastest: 6, effects: PRO_EFFECTS },
    accent: { brightest: 85, fastest: 6, effects: ACCENT_EFFECTS, colorKeepsEffect: true },
  },
  OVR61: rSeries("OVR61", { Reactive: 14, Rainbow: 4, "Per-key": 16, Wave: 5 }),
  VO61PRO: {
    title: "VO61 Pro",
    firmware: VIA,
    light: { brightest: 255, fastest: 255, effects: { Static: 1, Breathing: 5, Reactive: 31, Rainbow: 12 } },
    accent: { brightest: 200, fastest: 4, effects: { Static: 5, Breathing: 4, Rainbow: 1 } },
  },
  VO61PROFACTORY: {
    title: "VO61 Pro",
    links: [{ firmware: "first" }],
    firmware: PRO,
    light: { brightest: 85, fastest: 4, effects: PRO_EFFECTS },
    accent: { brightest: 85, fastest: 4, effects: { Static: 4, Breathing: 2, Rainbow: 1 } },
  },
  OVR87: rSeries("OVR87", { Reactive: 12, Rainbow: 3, "Per-key": 15, Wave: 4 }, [{ firmware: "older" }]),
  OV87RPRO: {
    title: "OV87R PRO",
    links: CABLE_AND_RECEIVER,
    firmware: WIRELESS_R_PRO,
    light: { brightest: 160, fastest: 4, effects: PRO_EFFECTS },
    accent: { brightest: 160, fastest: 4, effects: ACCENT_EFFECTS },
  },
  OVR100: rSeries("OVR100", { Reactive: 13, Rainbow: 4, "Per-key": 16, Wave: 5 }),
  OV100RPRO: {
    title: "OV100R PRO",
    links: CABLE_AND_RECEIVER,
    firmware: WIRELESS_R_PRO,
    light: { brightest: 180, fastest: 4, effects: PRO_EFFECTS },
  },
  VO61RPRO: {
    title: "VO61R PRO",
    firmware: R_PRO,
    light: { brightest: 120, fastest: 4, effects: PRO_EFFECTS },
  },
};

interface StoredLight {
  enabled?: boolean;
  mode: number;
  brightness: number;
  speed: number;
  /**
   * Its meaning depends on the firmware: a rainbow is 0 on the R Series and 1 on the others, as
   * `rainbow` in `Firmware` says.
   */
  colorMode: number;
  hue: number;
  direction?: number;
}
interface StoredKeyboard {
  keyMaps: Record<string, Entry[]>;
  keyColors: { index: number; r: number; g: number; b: number }[];
  macroData: number[];
  lighting: StoredLight;
  knobLighting: StoredLight;
  settings: Record<string, unknown>;
}
/**
 * The cast checks nothing, so pass only profiles of mechanical keyboards.
 */
export const inProfile = ({ mechanical }: ProfileData) => mechanical as unknown as StoredKeyboard;
