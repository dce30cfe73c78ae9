import type { HeSdkManager, KeyColor, SdkColor, SdkLighting } from "../../devices/he-keyboard/sdk-types";
import type { LayoutRecord } from "../../registry/key-records";
import type { Studio } from "../../studio/core/page";
import { showKeyPaint } from "../canvas/key-button";
import { colorFromHex, sdkColor } from "../keys/colors";
import { writeRepeatable } from "../repeatable-write";
import { BLACK, boardColors, type KeyColorMap, keyColorsFrom, litSlots } from "./key-colors";

/** The keys' own colours, of which the keyboard keeps two layers. */
export interface KeyLights {
  /** Changes the colour of a key on the page, or takes it away. */
  updateKeyPaint(index: number, color: string | undefined): void;
  /**
   * Writes the page's colours of these keys, after an effect if one is given. The others keep what they have on the
   * keyboard, even if the page doesn't know it.
   */
  writeKeyColors(
    label: string,
    indexes: readonly number[],
    effect?: SdkLighting<SdkColor> | null,
  ): Promise<void>;
  /** Reads the shown layer again. */
  readCustomLighting(): Promise<void>;
  /** Goes over to the other layer, with a keyboard as soon as that was read. */
  chooseLightingLayer(layer: number): Promise<void>;

  /** The whole board as a keyboard takes it: these colours, else the page's. */
  customLightingPayloadFromState(colors?: KeyColorMap): KeyColor[];
  customLightingMapFromData(data: unknown): Map<number, string>;
  /** Takes over a layer as it was read, for the next redraw; null, for a failed read, changes nothing. */
  ingestCustomLighting(data: object | null): void;
  /** Tells the log which slots are lit, by the firmware's numbers. */
  logRawCustomLighting(data: unknown): void;
}

interface Edit {
  readonly layout: LayoutRecord | null;
  readonly layer: number;
  readonly colors: ReadonlyMap<number, string | undefined>;
}

export function createKeyLights(studio: Studio): KeyLights {
  const { state, page } = studio;
  /** On their way to the keyboard: what is read meanwhile must not take them off the page. */
  const underWay = new Set<Edit>();
  let latestChoice = 0;

  const board = () => ({
    layout: state.layout,
    firmwareModel: page.identity.connectedFirmwareAddressModel(),
  });
  const isShown = ({ layout, layer }: Edit) => layout === state.layout && layer === state.customLightLayer;
  const customLightingMapFromData = (data: unknown) => keyColorsFrom(board(), data);

  function updateKeyPaint(index: number, color: string | undefined): void {
    if (color) state.keyColors.set(index, color);
    else state.keyColors.delete(index);
    const button = state.keyButtonCache.get(index);
    if (button) showKeyPaint(button, color ?? "");
  }

  function show(edit: Edit): void {
    if (!isShown(edit)) return;
    for (const [index, color] of edit.colors) updateKeyPaint(index, color);
  }

  function payloadOf(colors: KeyColorMap): KeyColor[] {
    const sdk = page.core.sdkExports();
    return boardColors(board(), colors).map(({ slot, color }) => ({
      index: slot,
      color: sdkColor(sdk, colorFromHex(color)),
    }));
  }

  function ingestCustomLighting(data: object | null): void {
    if (!data) return;
    state.keyColors = customLightingMapFromData(data);
    for (const edit of underWay) show(edit);
  }

  async function readLayer(layer: number): Promise<object | null> {
    return page.core.writeHardware("Custom lighting read", () =>
      page.keymap.inDeviceTurn(async (manager) => {
        await manager.initCustomNumber();
        return manager.initCustomLightValue(layer);
      }),
    );
  }

  return {
    updateKeyPaint,
    customLightingMapFromData,
    ingestCustomLighting,
    customLightingPayloadFromState: (colors = new Map()) =>
      payloadOf(new Map([...state.keyColors, ...colors])),

    async writeKeyColors(label, indexes, effect = null) {
      const { layout, customLightLayer: layer } = state;
      const edit = {
        layout,
        layer,
        colors: new Map(indexes.map((index) => [index, state.keyColors.get(index)] as const)),
      };
      const wanted = new Map([...indexes.map((index) => [index, BLACK] as const), ...state.keyColors]);

      // The keyboard may still have the colours of another profile.
      const isKnown = page.readIn.readSettings().groups.has("keyColors");

      async function write(manager: HeSdkManager): Promise<unknown> {
        if (effect) await manager.setLighting(effect, false);
        const held = isKnown ? [] : customLightingMapFromData(await manager.initCustomLightValue(layer));
        manager.lightLayer = layer;
        const answer = await manager.setCustomLighting(payloadOf(new Map([...held, ...wanted])));
        const unseen = [...held].filter(([index]) => !wanted.has(index));
        show({ ...edit, colors: new Map(unseen) });
        return answer;
      }

      underWay.add(edit);
      await writeRepeatable(studio, label, write);
      underWay.delete(edit);
      page.profiles?.saveActiveProfile();
    },

    async readCustomLighting() {
      const { customLightLayer: layer } = state;
      const data = await readLayer(layer);
      if (!data || layer !== state.customLightLayer) return;
      ingestCustomLighting(data);
      page.heWorkspace.renderKeyboard();
      page.profiles?.saveActiveProfile();
    },

    async chooseLightingLayer(layer) {
      latestChoice += 1;
      const choice = latestChoice;
      if (layer === state.customLightLayer) return;
      // Else the next painted key would write this layer's colours over the other's.
      const connected = page.core.hasDevice();
      const data = connected ? await readLayer(layer) : null;
      if (choice !== latestChoice || (connected && !data)) return;
      state.customLightLayer = layer === 1 ? 1 : 0;
      ingestCustomLighting(data);
      page.heWorkspace.renderKeyboard();
      page.lighting.renderLightingLayerControls();
      page.profiles?.saveActiveProfile();
    },

    logRawCustomLighting(data) {
      const slots = litSlots(data).map(({ slot, color }) => `${slot}:${color}`);
      page.core.log(`VO61 raw custom layer ${state.customLightLayer}`, slots.join("  ") || "all black");
    },
  };
}
