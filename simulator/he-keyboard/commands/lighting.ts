/*
 * Answers and applies the requests for light effects and for the colors of single keys. Writing an
 * effect or a color layer changes the keyboard's settings and then reports through show() which of
 * the two came last, because that decides whether the light is visible. Reads turn the same
 * settings back into bytes. Colors exist in two layers, and the one written last becomes active.
 */
import { SLOT_COUNT } from "../programs";
import { type Command, type Commands, exactly, oneOf, rgbAt, within } from "./command";

const BRIGHTEST = 4;
const FASTEST = 4;
const LAST_DIRECTION = 5;
/**
 * The answer for `effects` sends this list in the order given here, after the two maxima.
 */
const EFFECTS = [0, 1, 2, 3, 4, 6, 5, 7, 8, 9, 11, 12, 14, 16, 100];
/** Shows the colors of the keys. It isn't an effect of its own. */
export const KEY_COLORS = 10;
/** Effects with their own colors. */
const COLORFUL = [2, 3, 14, 16, 100];
const RGB = 3;

export const lighting: Commands = {
  128: {
    run: ({ settings: { lighting } }) => [
      Number(!lighting.on),
      lighting.effect,
      lighting.brightness,
      lighting.speed,
      lighting.direction,
      Number(COLORFUL.includes(lighting.effect)),
      ...lighting.foreground,
      ...lighting.background,
    ],
  },
  0: {
    takes: exactly(12),
    run: (keyboard, data) => {
      // Byte 5, which a read fills from COLORFUL, is ignored here. All values are computed before
      // Object.assign changes anything, so a check that throws leaves the old lighting in place.
      const [off, effect, brightness, speed, direction] = data;
      Object.assign(keyboard.settings.lighting, {
        on: within(off, 0, 1, "Power") === 0,
        effect: oneOf([...EFFECTS, KEY_COLORS], effect, "Effect"),
        brightness: within(brightness, 0, BRIGHTEST, "Brightness"),
        speed: within(speed, 0, FASTEST, "Speed"),
        direction: within(direction, 0, LAST_DIRECTION, "Direction"),
        foreground: rgbAt(data, 6),
        background: rgbAt(data, 9),
      });
      keyboard.show("effect");
    },
  },
  1: {
    takes: exactly(1),
    run: ({ settings }, [off]) => {
      settings.lighting.on = within(off, 0, 1, "Power") === 0;
    },
  },
};

export const effects: Commands = { 128: { run: () => [BRIGHTEST, FASTEST, ...EFFECTS] } };

export const keyColors: Commands = {
  128: readColors(0),
  129: readColors(1),
  130: { run: ({ settings }) => [settings.lighting.layer] },
  0: writeColors(0),
  1: writeColors(1),
};

function readColors(layer: 0 | 1): Command {
  return { run: ({ settings }) => settings.keys.flatMap(({ colors }) => colors[layer]) };
}

/** Replaces the whole layer and activates it. */
function writeColors(layer: 0 | 1): Command {
  return {
    takes: exactly(SLOT_COUNT * RGB),
    run: (keyboard, data) => {
      const { keys, lighting } = keyboard.settings;
      // Slot 2 takes bytes 6 to 8.
      for (const [slot, { colors }] of keys.entries()) colors[layer] = rgbAt(data, slot * RGB);
      lighting.layer = layer;
      keyboard.show("colors");
    },
  };
}
