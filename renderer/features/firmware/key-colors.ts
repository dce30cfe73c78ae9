/*
 * Reads the key colors of both layers from the keyboard and writes them back. Each direction takes
 * a single device turn, so that its steps stay together. Every exchange gets up to three attempts,
 * and written colors are read back and compared. The order of the layers matters: reading puts the
 * visible one last, and writing keeps the order it is given.
 */
import type { KeyColorLayer } from "../../core/state/firmware";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { readColorLayer, readLighting, readShownLayer } from "../../he-workspace/lighting/held-lighting";
import { BLACK, type KeyColorMap } from "../../he-workspace/lighting/key-colors";
import type { FirmwareContext } from "./context";

type Page = Pick<FirmwareContext, "state" | "page">;

/** Attempts, because answers may get lost. */
const ATTEMPTS = 3;

/** Returns the key colors of both layers. Profiles may only contain those of the visible layer. */
export async function readKeyColors({ state, page }: Page): Promise<KeyColorLayer[]> {
  // A keyboard without custom lighting has no colors to read, so it isn't asked.
  if (!state.deviceInfo?.isCustomLight) return [];
  return page.keymap.inDeviceTurn(async (manager) => {
    const shown = (await insistently(() => readShownLayer(manager))) ?? state.customLightLayer;
    const layers: KeyColorLayer[] = [];
    // If layer 0 is shown, the order is 1, 0; if layer 1 is shown, it is 0, 1.
    for (const layer of shown === 1 ? ([0, 1] as const) : ([1, 0] as const)) {
      layers.push({ layer, colors: [...(await readLayer(page, manager, layer))] });
    }
    return layers;
  });
}

/**
 * Writes the key colors back, the visible layer last. Colors cover a running effect, so the current effect is then sent
 * again.
 */
export async function writeKeyColors({ state, page }: Page, layers: readonly KeyColorLayer[]): Promise<void> {
  // A layer without saved colors is left as it is, not painted black.
  const painted = layers.filter(({ colors }) => colors.length > 0);
  if (painted.length === 0) return;
  await page.keymap.inDeviceTurn(async (manager) => {
    for (const { layer, colors } of painted) {
      const wanted = new Map(colors);
      await insistently(async () => {
        manager.lightLayer = layer;
        // Later entries replace earlier ones in a Map. With keys 0, 1 and 2 and a saved color for
        // key 1 only, keys 0 and 2 are sent as black, so no other color remains on them.
        const dark = (state.layout?.keys ?? []).map(({ index }) => [index, BLACK] as const);
        const board = page.lighting.customLightingPayloadFromState(new Map([...dark, ...wanted]));
        await manager.setCustomLighting(board);
        // Compared with the saved colors alone, without the black added for sending. A difference
        // throws, which makes the whole layer be sent again. As reading has three attempts of its
        // own, one layer may be read up to nine times.
        if (!isSame(await readLayer(page, manager, layer), wanted)) {
          throw new Error("The keyboard didn't keep its key colors.");
        }
      });
    }
    await insistently(async () => {
      const effect = await readLighting(manager);
      // What the keyboard reports replaces the same fields of Studio's state, which only fills in
      // the rest.
      await manager.setLighting(page.lighting.sdkLightPayload({ ...state.lighting, ...effect }), false);
    });
  });
}

const readLayer = (page: Page["page"], manager: HeSdkManager, layer: 0 | 1) =>
  insistently(async () => page.lighting.customLightingMapFromData(await readColorLayer(manager, layer)));

function isSame(held: KeyColorMap, wanted: KeyColorMap): boolean {
  return held.size === wanted.size && [...wanted].every(([index, color]) => held.get(index) === color);
}

/**
 * Tries again at once, without a pause. The third failure is thrown to the caller, so the loop
 * needs no end condition.
 */
async function insistently<Result>(task: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await task();
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
    }
  }
}
