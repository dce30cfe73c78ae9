import type { Studio } from "../../core/page";
import type { KeyColorLayer } from "../../core/state/firmware";
import type { LightingState } from "../../core/state/he-settings";
import { member } from "../../core/stored";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { HeSdkManager, KeyColor } from "../../devices/he-keyboard/sdk-types";
import type { LayoutRecord } from "../../registry/key-records";
import { showKeyPaint } from "../canvas/key-button";
import { colorFromHex, sanitizedColorMap, sdkColor } from "../keys/colors";
import { keyNames } from "../keys/layout";
import { isLightingTargetKey } from "../keys/roles";
import { type SettingResult, writeSetting } from "../setting-write";
import { type HeldLighting, lightingRefusal, readColorLayer, readLighting } from "./held-lighting";
import { boardColors, colorOf, type KeyColorMap, keyColorsFrom, litSlots } from "./key-colors";

/** The keys' own colors. The keyboard stores two layers of them. */
export interface KeyLights {
  /** Changes or removes the color of a key on the page. */
  updateKeyPaint(index: number, color: string | undefined): void;
  /**
   * Shows new key colors on the page at once and writes them, after an effect if one is given. Other keys get their
   * colors on the page too, because the keyboard may still have those of another profile. If the keyboard refuses a
   * color, the key gets its former one back on the page.
   */
  writeKeyColors(
    label: string,
    colors: PaintMap,
    effect: LightingState | null,
  ): Promise<SettingResult<HeldLighting>>;
  /**
   * Writes the profile's colors of both layers where the keyboard may still have those of another profile. Returns false
   * if this fails.
   */
  storeBothLayers(): Promise<boolean>;
  /** Reads the layer on screen again. */
  readCustomLighting(): Promise<void>;
  /** Reads the colors of the layer that isn't on the page. Returns nothing if this fails. */
  readOtherLayer(): Promise<KeyColorLayer | undefined>;
  /** Switches to the other layer, with the profile's colors. If it has none, they are read from the keyboard. */
  chooseLightingLayer(layer: number): Promise<void>;
  /** Shows the layer that the keyboard has switched to, with the profile's colors if it has any. */
  showLayer(layer: 0 | 1 | null | undefined): void;

  /**
   * Returns the colors of the whole keyboard in the form that it takes. Keys that aren't in `colors` have the page's.
   */
  customLightingPayloadFromState(colors?: KeyColorMap): KeyColor[];
  customLightingMapFromData(data: unknown): Map<number, string>;
  /** Updates the page's colors from a read. The next redraw shows them. Null, from a failed read, changes nothing. */
  ingestCustomLighting(data: unknown): void;
  /** Logs which slots are lit, by the firmware's numbers. */
  logRawCustomLighting(data: unknown): void;
}

/** Colors by layout index. Undefined means no light. */
export type PaintMap = ReadonlyMap<number, string | undefined>;

interface Edit {
  readonly layout: LayoutRecord | null;
  readonly layer: number;
  readonly colors: PaintMap;
  /** The colors that these keys get back if the keyboard refuses the new ones. */
  readonly former: Map<number, string | undefined>;
}

interface HeldLights {
  readonly colors: KeyColorMap;
  readonly effect: HeldLighting | null;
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

  /** Gives refused keys their former colors back, unless a newer edit has changed them. */
  function undo(edit: Edit, isRefused: (index: number) => boolean): void {
    const refused = new Map([...edit.former].filter(([index]) => isRefused(index)));
    show({ ...edit, colors: refused });
    for (const newer of underWay) {
      for (const [index, color] of refused) if (newer.former.has(index)) newer.former.set(index, color);
      show(newer);
    }
  }

  /** Returns false if the page has no colors for the other keys, neither from the keyboard nor from a profile. */
  function knowsColors(): boolean {
    const isPlaceholder = page.profiles?.currentProfile()?.data.needsDeviceSeed ?? true;
    return !isPlaceholder || page.readIn.readSettings().groups.has("keyColors");
  }

  function payloadOf(colors: KeyColorMap): KeyColor[] {
    const sdk = page.core.sdkExports();
    return boardColors(board(), colors).map(({ slot, color }) => ({
      index: slot,
      color: sdkColor(sdk, colorFromHex(color)),
    }));
  }

  function ingestCustomLighting(data: unknown): void {
    if (!data) return;
    state.keyColors = customLightingMapFromData(data);
    for (const edit of underWay) show(edit);
  }

  async function readLayer(layer: number): Promise<unknown> {
    return page.core.writeHardware("Custom lighting read", () =>
      page.keymap.inDeviceTurn(async (manager) => {
        await manager.initCustomNumber();
        return readColorLayer(manager, layer);
      }),
    );
  }

  /** Returns a message that names the keys whose colors the keyboard doesn't have, or "" if it has all of them. */
  function refusedKeys(isHeld: (index: number) => boolean): string {
    const keys = state.layout?.keys.filter(isLightingTargetKey) ?? [];
    const refused = keys.map(({ index }) => index).filter((index) => !isHeld(index));
    return refused.length > 0 ? `Not changed: ${keyNames(state, refused)}. Try again.` : "";
  }

  const writeKeyColors: KeyLights["writeKeyColors"] = async (label, colors, effect) => {
    const { layout, customLightLayer: layer, keyColors: pageColors } = state;
    const former = new Map([...colors.keys()].map((index) => [index, pageColors.get(index)] as const));
    const edit = { layout, layer, colors, former };
    show(edit);
    let written: KeyColorMap | null = null;

    async function write(manager: HeSdkManager): Promise<void> {
      if (effect) await manager.setLighting(page.lighting.sdkLightPayload(effect), false);
      if (!knowsColors()) ingestCustomLighting(await readColorLayer(manager, layer));
      // Other colors were read or shown since the edit.
      if (state.keyColors !== pageColors) show(edit);
      written = page.lighting.appliedKeyColors();
      manager.lightLayer = layer;
      await manager.setCustomLighting(payloadOf(written));
      // Key colors cover a running effect until it is sent again.
      if (!effect && state.lighting.mode !== CUSTOM_LIGHT_MODE) {
        await manager.setLighting(page.lighting.sdkLightPayload(state.lighting), false);
      }
    }

    const isHeld = (held: HeldLights | null, index: number) =>
      held !== null && written !== null && colorOf(held.colors, index) === colorOf(written, index);

    function refusal(held: HeldLights): string {
      const refused = refusedKeys((index) => isHeld(held, index));
      return refused || (effect && held.effect ? lightingRefusal(effect, held.effect) : "");
    }

    underWay.add(edit);
    const { taken, refused, held } = await writeSetting<HeldLights>(studio, label, {
      groups: effect ? ["keyColors", "lighting"] : ["keyColors"],
      write,
      read: async (manager) => ({
        colors: customLightingMapFromData(await readColorLayer(manager, layer)),
        effect: effect && (await readLighting(manager)),
      }),
      refusal,
    });
    underWay.delete(edit);
    if (refused) {
      undo(edit, (index) => !isHeld(held, index));
      // The keyboard may show another profile's colors now.
      page.readIn.checkLater("keyColors");
    }
    return { taken, refused, held: held?.effect ?? null };
  };

  /** Shows the other layer. `data` are its colors on the keyboard, which are needed if the profile doesn't have them. */
  function showOtherLayer(layer: 0 | 1, data: unknown): void {
    const { otherLayerColors: other, customLightLayer: former } = state;
    state.otherLayerColors = colorLayer(former, page.lighting.appliedKeyColors());
    state.customLightLayer = layer;
    if (member(other, "layer") === layer) state.keyColors = sanitizedColorMap(member(other, "colors"));
    else ingestCustomLighting(data);
  }

  const writeShownLayer = async () => (await writeKeyColors("Key lighting", new Map(), null)).taken;

  /** Writes the colors on the page if an effect is running. Otherwise the keyboard already shows them. */
  async function storeShownLayer(): Promise<boolean> {
    return !page.core.hasDevice() || state.lighting.mode === CUSTOM_LIGHT_MODE || writeShownLayer();
  }

  /** Writes the profile's colors of the layer that isn't on the page. The keyboard then shows that layer. */
  async function writeOtherLayer(layer: 0 | 1, colors: KeyColorMap): Promise<boolean> {
    const { taken } = await writeSetting<KeyColorMap>(studio, "Key lighting", {
      groups: [],
      async write(manager) {
        manager.lightLayer = layer;
        await manager.setCustomLighting(payloadOf(colors));
      },
      read: async (manager) => customLightingMapFromData(await readColorLayer(manager, layer)),
      refusal: (held) => refusedKeys((index) => colorOf(held, index) === colorOf(colors, index)),
    });
    return taken;
  }

  return {
    updateKeyPaint,
    customLightingMapFromData,
    ingestCustomLighting,
    customLightingPayloadFromState: (colors = new Map()) =>
      payloadOf(new Map([...state.keyColors, ...colors])),

    writeKeyColors,

    async storeBothLayers() {
      const { otherLayerColors: other, customLightLayer } = state;
      const layer = customLightLayer === 1 ? 0 : 1;
      if (!page.core.hasDevice() || member(other, "layer") !== layer) return storeShownLayer();
      const isStored = await writeOtherLayer(layer, sanitizedColorMap(member(other, "colors")));
      // Write this one last, so that the keyboard shows it.
      return (await writeShownLayer()) && isStored;
    },

    async readCustomLighting() {
      if (!(await page.readIn.changesChecked())) return;
      const { customLightLayer: layer } = state;
      const data = await readLayer(layer);
      if (!data || layer !== state.customLightLayer) return;
      // While an effect is running, the keyboard may still have the key colors of another profile.
      if (state.lighting.mode !== CUSTOM_LIGHT_MODE && knowsColors()) return;
      ingestCustomLighting(data);
      page.heWorkspace.renderKeyboard();
      page.profiles?.saveActiveProfile();
    },

    showLayer(layer) {
      if (layer == null || layer === state.customLightLayer) return;
      if (member(state.otherLayerColors, "layer") === layer) showOtherLayer(layer, null);
      else state.customLightLayer = layer;
    },

    async readOtherLayer() {
      if (!state.deviceInfo?.isCustomLight) return undefined;
      const layer = state.customLightLayer === 1 ? 0 : 1;
      const data = await readLayer(layer);
      return data ? colorLayer(layer, customLightingMapFromData(data)) : undefined;
    },

    async chooseLightingLayer(layer) {
      latestChoice += 1;
      const choice = latestChoice;
      if (layer === state.customLightLayer) return;
      const connected = page.core.hasDevice();
      // The keyboard's own files contain both layers.
      if (!(await storeShownLayer())) return;
      // Without this read, the next painted key would overwrite the new layer with the old one's colors.
      const data = connected ? await readLayer(layer) : null;
      const isKnown = member(state.otherLayerColors, "layer") === layer;
      if (choice !== latestChoice || (!data && (connected || !isKnown))) return;
      showOtherLayer(layer === 1 ? 1 : 0, data);
      page.heWorkspace.renderKeyboard();
      page.lighting.renderLightingLayerControls();
      page.profiles?.saveActiveProfile();
      // The keyboard shows the layer that was written last.
      if (connected && state.lighting.mode === CUSTOM_LIGHT_MODE)
        await writeKeyColors("Key lighting", new Map(), null);
    },

    logRawCustomLighting(data) {
      const slots = litSlots(data).map(({ slot, color }) => `${slot}:${color}`);
      page.core.log(`VO61 raw custom layer ${state.customLightLayer}`, slots.join("  ") || "all black");
    },
  };
}

function colorLayer(layer: 0 | 1, colors: KeyColorMap): KeyColorLayer {
  return { layer, colors: [...colors].sort(([one], [next]) => one - next) };
}
