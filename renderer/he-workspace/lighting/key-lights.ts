import type { Studio } from "../../core/page";
import type { LightingState } from "../../core/state/he-settings";
import type { HeSdkManager, KeyColor, SdkLighting } from "../../devices/he-keyboard/sdk-types";
import type { LayoutRecord } from "../../registry/key-records";
import { showKeyPaint } from "../canvas/key-button";
import { colorFromHex, sdkColor } from "../keys/colors";
import { keyNames } from "../keys/layout";
import { type SettingResult, writeSetting } from "../setting-write";
import { lightingRefusal } from "./held-lighting";
import { BLACK, boardColors, type KeyColorMap, keyColorsFrom, litSlots } from "./key-colors";

/** The keys' own colors. The keyboard stores two layers of them. */
export interface KeyLights {
  /** Changes or removes the color of a key on the page. */
  updateKeyPaint(index: number, color: string | undefined): void;
  /**
   * Shows new key colors on the page at once and writes them, after an effect if one is given. Other keys keep their
   * colors on the keyboard, even if the page doesn't know them. If the keyboard refuses a color, the page shows the one
   * that it has.
   */
  writeKeyColors(
    label: string,
    colors: PaintMap,
    effect: LightingState | null,
  ): Promise<SettingResult<SdkLighting>>;
  /** Reads the layer on screen again. */
  readCustomLighting(): Promise<void>;
  /** Switches to the other layer. If a keyboard is connected, its layer is read first. */
  chooseLightingLayer(layer: number): Promise<void>;

  /**
   * Returns the colors of the whole keyboard in the form that it takes. Keys that aren't in `colors` have the page's.
   */
  customLightingPayloadFromState(colors?: KeyColorMap): KeyColor[];
  customLightingMapFromData(data: unknown): Map<number, string>;
  /** Takes over a layer that was read. The next redraw shows it. Null, from a failed read, changes nothing. */
  ingestCustomLighting(data: object | null): void;
  /** Logs which slots are lit, by the firmware's numbers. */
  logRawCustomLighting(data: unknown): void;
}

/** Colors by layout index. Undefined means no light. */
export type PaintMap = ReadonlyMap<number, string | undefined>;

interface Edit {
  readonly layout: LayoutRecord | null;
  readonly layer: number;
  readonly colors: PaintMap;
}

interface HeldLights {
  readonly colors: KeyColorMap;
  readonly effect: SdkLighting | null;
}

export function createKeyLights(studio: Studio): KeyLights {
  const { state, page } = studio;
  /** Edits that are being written. Reads must not replace them on the page. */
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

    async writeKeyColors(label, colors, effect) {
      const { layout, customLightLayer: layer } = state;
      const edit = { layout, layer, colors };
      const former = new Map([...colors.keys()].map((index) => [index, state.keyColors.get(index)] as const));
      show(edit);

      const readColors = async (manager: HeSdkManager) =>
        customLightingMapFromData(await manager.initCustomLightValue(layer));

      async function write(manager: HeSdkManager): Promise<unknown> {
        if (effect) await manager.setLighting(page.lighting.sdkLightPayload(effect), false);
        const held = await readColors(manager);
        manager.lightLayer = layer;
        return manager.setCustomLighting(
          payloadOf(
            new Map([...held, ...[...colors].map(([index, color]) => [index, color ?? BLACK] as const)]),
          ),
        );
      }

      function refusal(held: HeldLights): string {
        const refused = [...colors].filter(
          ([index, color]) => (held.colors.get(index) ?? BLACK) !== (color ?? BLACK),
        );
        const keys = refused.map(([index]) => index);
        if (keys.length > 0) return `Not changed: ${keyNames(state, keys)}. Try again.`;
        return effect && held.effect ? lightingRefusal(effect, held.effect) : "";
      }

      underWay.add(edit);
      const { taken, held } = await writeSetting<HeldLights>(studio, label, {
        groups: effect ? ["keyColors", "lighting"] : ["keyColors"],
        write,
        read: async (manager) => ({
          colors: await readColors(manager),
          effect: effect && (await manager.getLighting(false)),
        }),
        refusal,
      });
      underWay.delete(edit);
      // If the keyboard is disconnected, the page keeps the change.
      if (taken || page.core.hasDevice()) {
        const known = held?.colors ?? (taken ? new Map() : former);
        // If the layer was never read, the page doesn't know the other keys' colors yet.
        const indexes = taken
          ? [...known.keys()].filter((index) => !state.keyColors.has(index))
          : colors.keys();
        show({ ...edit, colors: new Map([...indexes].map((index) => [index, known.get(index)])) });
        for (const newer of underWay) show(newer);
      }
      return { taken, held: held?.effect ?? null };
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
      // Without this read, the next painted key would overwrite the new layer with the old one's colors.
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
