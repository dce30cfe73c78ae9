/*
 * Reads and writes the lighting effect of the whole keyboard and the separate colors of its keys.
 * Each operation works on the Board of its turn and turns bytes into fields, or fields into bytes,
 * by position. Key colors are stored in two layers, with three bytes for each slot.
 */
import type { KeyColor, LightingList, SdkLighting } from "../sdk-types";
import { COMMAND, DONE, READ, WRITE } from "./commands";
import type { Board } from "./link";
import { recordsBySlot, SLOTS, slotOf } from "./slots";
import { type Color, colorAt, colorBytes, inRange } from "./values";

const POWER = 0x01;
const SHOWN_LAYER = 0x82;

/** Fields before the two colors, one byte each. */
const FIELDS = ["power", "mode", "brightness", "speed", "direction", "fullColor"] as const;

export const LIGHTING = {
  async getLightingList(board: Board): Promise<LightingList> {
    // The first two bytes are the limits; all others are the effects.
    const [maxBrightness, maxSpeed, ...lightList] = await board.read(COMMAND.effects, READ);
    return { lightList, maxBrightness, maxSpeed };
  },

  async getLighting(board: Board): Promise<SdkLighting<Color>> {
    const bytes = await board.read(COMMAND.lighting, READ);
    // The order of FIELDS is the byte order, so setLighting must write in the same order. The
    // colors follow at bytes 6 and 9.
    const fields = Object.fromEntries(FIELDS.map((field, index) => [field, bytes[index] ?? 0]));
    return {
      ...(fields as Record<(typeof FIELDS)[number], number>),
      foregroundColor: colorAt(bytes, FIELDS.length),
      backgroundColor: colorAt(bytes, FIELDS.length + 3),
    };
  },

  async setLighting(board: Board, lighting: SdkLighting) {
    const fields = FIELDS.map((field) => inRange(lighting[field], 0, 0xff, `Lighting: ${field}`));
    const colors = [lighting.foregroundColor, lighting.backgroundColor].flatMap(colorBytes);
    await board.write(COMMAND.lighting, WRITE, [...fields, ...colors]);
    return DONE;
  },

  async openLighting(board: Board) {
    await board.write(COMMAND.lighting, POWER, [0]);
    return DONE;
  },

  async closedLighting(board: Board) {
    await board.write(COMMAND.lighting, POWER, [1]);
    return DONE;
  },

  async initCustomNumber(board: Board): Promise<{ layer: number }> {
    // An empty answer counts as layer 0.
    const [layer = 0] = await board.read(COMMAND.keyColors, SHOWN_LAYER);
    return { layer };
  },

  async initCustomLightValue(board: Board, layer: number): Promise<{ index: number; color: Color }[]> {
    const colors = recordsBySlot(await board.read(COMMAND.keyColors, READ | layerOf(layer)));
    return colors.map((bytes, index) => ({ index, color: colorAt(bytes, 0) }));
  },
};

/** Replaces the layer. Keys that aren't in the list turn black. */
export async function writeColors(board: Board, layer: number, list: readonly KeyColor[]): Promise<void> {
  const colors = new Uint8Array(SLOTS * 3);
  // Slot 9 fills bytes 27 to 29. If a key is listed twice, its later color wins.
  for (const entry of list) colors.set(colorBytes(entry.color), slotOf(entry) * 3);
  await board.write(COMMAND.keyColors, WRITE | layerOf(layer), colors);
}

/**
 * The layer is combined with the sub-command by OR. Only 0 and 1 stay within its lowest bit; a
 * larger number would change other bits and so name another sub-command.
 */
function layerOf(layer: number): number {
  return inRange(layer, 0, 1, "A color layer");
}
