/** What the simulated mechanical keyboards store, read with the same words for all four firmwares. */

type Bytes = readonly number[];

/** A key's action in a profile. */
export interface Entry {
  index: number;
  type: number;
  code1: number;
  code2: number;
  code3: number;
}

export interface Light {
  /** The effect's number, or 0 while the light is off. */
  effect: number;
  brightness: number;
  speed: number | undefined;
  /** Undefined while it shows a rainbow. */
  color: string | undefined;
  /** Only the R Series has one: 1 reverses the effect. */
  direction?: number | undefined;
}

interface Contents {
  /** Key actions by layer and key code. */
  layers: readonly Record<string, number[]>[];
  colors?: Record<string, number[]> | undefined;
  macros: ArrayLike<number>;
  light: Light;
  accent?: Light;
  /** By their names in profiles. */
  settings: Readonly<Record<string, unknown>>;
}

export interface Firmware {
  /** The layers that the page offers, with their numbers. */
  readonly layers: Readonly<Record<string, number>>;
  /** Parts of an action that the keyboard stores. */
  readonly parts: readonly (keyof Entry)[];
  /** Some actions, with the bytes that they have in the keyboard. */
  readonly actions: Readonly<Record<string, Bytes>>;
  /** The value of `colorMode` that means a rainbow in profiles. */
  readonly rainbow: number;
  /** Returns the key that a macro presses first, or 0 if it is empty. */
  firstKey(macros: Bytes, slot: number): number;
  // biome-ignore lint/suspicious/noExplicitAny: each firmware has its own memory
  read(memory: any): Contents;
}

export const COLORS = { red: "#ff0000", green: "#00ff00", blue: "#0000ff" };
const COLOR_NAMES = Object.keys(COLORS);
export const colorOfHue = (hue = 0) => COLOR_NAMES[Math.round(hue / 85) % 3];
export const colorOfRgb = (rgb: Bytes) => COLOR_NAMES[rgb.indexOf(Math.max(...rgb))];

const word = (bytes: Bytes, at: number, length = 2) =>
  bytes.slice(at, at + length).reduceRight((sum, byte) => 256 * sum + byte, 0);

export const R_SERIES: Firmware = {
  layers: { Base: 0, Fn: 1 },
  parts: ["type", "code1", "code2", "code3"],
  actions: { Escape: [32, 0, 0x29, 0], Tab: [32, 0, 0x2b, 0], Mute: [48, 226, 0, 0], M1: [96, 1, 1, 0] },
  rainbow: 0,
  firstKey(macros, slot) {
    const start = word(macros, 2 * slot);
    return start === 0xffff ? 0 : (macros[start + 3] ?? 0);
  },
  read({ layers, colors, profile, macros, light, sleep }) {
    const [, , effect, brightness, speed, direction, colorMode, , hue] = light;
    return {
      layers: layers[profile],
      colors: colors[profile],
      macros,
      light: {
        effect,
        brightness,
        speed: speed || undefined, // effects without a speed store 0
        color: colorMode === 0 ? undefined : colorOfHue(hue),
        direction,
      },
      settings: { autoSleepTime: sleep },
    };
  },
};

/** Reads a light of a PRO or R-Pro board, which stores the speed in reverse. */
function zone(functions: Bytes, at: number, fastest: number): Light {
  const [isOff, effect = 0, brightness = 0, delay = 0, colorMode, , ...rgb] = functions.slice(at, at + 9);
  return {
    effect: isOff ? 0 : effect,
    brightness,
    speed: fastest - delay,
    color: colorMode === 0 ? colorOfRgb(rgb) : undefined,
  };
}

// biome-ignore lint/suspicious/noExplicitAny: these boards share a simulated memory
function readFrames({ functions, layers, colors, macros }: any, fastest: number): Contents {
  const bytes: number[] = [...functions];
  return {
    layers,
    colors: colors[bytes[10] ?? 0],
    macros,
    light: zone(bytes, 1, fastest),
    accent: zone(bytes, 11, fastest),
    settings: {
      nKeyRollover: bytes[38] === 1,
      macMode: bytes[39] === 1,
      winLock: bytes[40] === 1,
      scanDelay: bytes[42],
      autoSleepTime: word(bytes, 46, 3),
      deepSleepTime: word(bytes, 49, 3),
    },
  };
}

export const PRO: Firmware = {
  layers: { Base: 0, Fn: 1 },
  parts: ["type", "code1", "code2"],
  actions: { Escape: [16, 0, 0x29], Tab: [16, 0, 0x2b], Mute: [48, 226, 0], M1: [96, 0, 1] },
  rainbow: 1,
  firstKey(macros, slot) {
    const start = word(macros, 8 + 2 * slot);
    return macros[0] === 0xaa && start > 0 ? (macros[start + 6] ?? 0) : 0;
  },
  read: (memory) => readFrames(memory, 6),
};

export const R_PRO: Firmware = {
  ...PRO,
  actions: { ...PRO.actions, M1: [96, 0, 0] },
  read: (memory) => readFrames(memory, 4),
};
export const WIRELESS_R_PRO: Firmware = { ...R_PRO, layers: { ...R_PRO.layers, "Layer 2": 2 } };

export const VIA: Firmware = {
  layers: { Base: 0, Fn: 2 },
  parts: ["code1", "code2"],
  actions: { Escape: [0, 0x29], Tab: [0, 0x2b], Mute: [0, 0xa8], M1: [0x77, 1] },
  rainbow: 1,
  // A step is 1, its kind and two bytes for its key, or 1, 4 and the digits of a delay. A macro ends with 0.
  firstKey(macros, slot) {
    let at = 0;
    for (let left = slot; left > 0; at += 1) {
      if (macros[at] === 0) left -= 1;
      else at = macros[at + 1] === 4 ? macros.indexOf(0x7c, at) : at + 3;
    }
    return macros[at] === 0 ? 0 : (macros[at + 3] ?? 0);
  },
  read({ layers, macros, lights }) {
    const light = (channel: number): Light => {
      const [[brightness], [effect], [speed], [hue]] = [1, 2, 3, 4].map(
        (value) => lights[channel][value],
      ) as [...[[number], [number], [number], [number]]];
      return { effect, brightness, speed, color: colorOfHue(hue) };
    };
    return { layers, macros, light: light(3), accent: light(2), settings: {} };
  },
};
