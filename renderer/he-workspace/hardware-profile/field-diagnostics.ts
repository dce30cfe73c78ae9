/*
 * Puts probes on the browser's console that light or list a keyboard's raw slots, so that a person
 * can match slots to physical keys. The lighting probes share one path: switch the keyboard to
 * custom lighting, then send a color for each slot. The dumps read the key maps, the per-key data
 * and both color layers, and print them as text. Probes change the lighting on the keyboard and
 * leave it that way when they finish.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { formatRawTuples, parseRawKeymapSlots } from "../../devices/he-keyboard/keymap-pages";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import { type HeSdkManager, type KeyLayer, recordsIn } from "../../devices/he-keyboard/sdk-types";
import { colorFromHex, sdkColor } from "../keys/colors";
import { toSdkKey } from "../keys/sdk-keys";
import { readColorLayer } from "../lighting/held-lighting";
import { litSlots } from "../lighting/key-colors";

const LOCAL_HOSTS: readonly string[] = ["localhost", "127.0.0.1", "[::1]"];
/**
 * Valid slots are 0 to 131.
 */
const SLOTS = 132;
const BLACK = "#000000";
const NO_KEYBOARD = "connect a keyboard first";

/**
 * Both ends are included, so a single slot has the same number twice.
 */
type Block = readonly [from: number, to: number, color: string];
/**
 * The first three blocks have 32 slots each and the last has 36, which together cover all 132.
 */
const QUARTERS: readonly Block[] = [
  [0, 31, "#ff0000"],
  [32, 63, "#00ff00"],
  [64, 95, "#0000ff"],
  [96, 131, "#ffffff"],
];

export interface FieldDiagnostics {
  /**
   * Adds functions to the browser's console that find out which of a board's own slots belongs to which key. Only on
   * pages served by this computer.
   */
  installVo61FieldDiagnostics(): void;
}

export function createFieldDiagnostics(studio: Studio): FieldDiagnostics {
  const { state, page } = studio;

  // Sends all slots each time. Those outside the blocks become black, so the previous probe's
  // light goes out.
  async function writeSlots(manager: HeSdkManager, blocks: readonly Block[]): Promise<void> {
    const sdk = page.core.sdkExports();
    const colors = Array.from({ length: SLOTS }, (_, index) => {
      // Where blocks overlap, the last one wins: after 0-31 in red, a block 10-10 in white makes
      // slot 10 white.
      const [, , color = BLACK] = blocks.findLast(([from, to]) => index >= from && index <= to) ?? [];
      return { index, color: sdkColor(sdk, colorFromHex(color)) };
    });
    await manager.setCustomLighting(colors);
  }

  async function light(blocks: readonly Block[]): Promise<void> {
    const sdk = page.core.sdkExports();
    // The two colors are taken out because the SDK needs its own color objects. The other settings
    // are passed on as they are.
    const { foregroundColor, backgroundColor, ...lighting } = state.lighting;
    const effect = {
      ...lighting,
      mode: CUSTOM_LIGHT_MODE,
      power: 0,
      foregroundColor: sdkColor(sdk, foregroundColor),
      backgroundColor: sdkColor(sdk, backgroundColor),
    };
    // The mode and the colors are sent in one turn, so that they belong together on the keyboard.
    await page.keymap.inDeviceTurn(async (manager) => {
      await manager.setLighting(effect, false);
      await writeSlots(manager, blocks);
    });
  }

  async function probeSlot(slot: number, color = "#ff0000"): Promise<number> {
    await light([[slot, slot, color]]);
    page.core.log("RGB slot probe", `raw slot ${slot} -> ${color}. Note which physical key is lit.`);
    return slot;
  }

  // Returns the legend as well, such as "0-31=#ff0000  32-63=#00ff00", to compare with what the
  // keys show.
  async function probeBlocks(blocks: readonly Block[] = QUARTERS): Promise<string> {
    await light(blocks);
    const legend = blocks.map(([from, to, color]) => `${from}-${to}=${color}`).join("  ");
    page.core.log("RGB block probe", legend);
    return legend;
  }

  // With the defaults this lights 28 slots for 1.8 seconds each, so it takes over 50 seconds. Each
  // slot has its own turn on the keyboard; the pauses are outside it.
  async function sweepSlots(from = 104, to = 131, hold = 1800): Promise<string> {
    for (let slot = from; slot <= to; slot += 1) {
      await probeSlot(slot);
      await new Promise((resolve) => setTimeout(resolve, hold));
    }
    page.core.log("RGB slot sweep done", `Probed raw slots ${from}-${to}.`);
    return "done";
  }

  /** Runs a task for each lighting layer. The SDK reads and writes the layer that is set in it. */
  async function eachLightLayer<Result>(
    task: (manager: HeSdkManager, layer: number) => Promise<Result>,
  ): Promise<Result[]> {
    return page.keymap.inDeviceTurn(async (manager) => {
      const results: Result[] = [];
      const shown = manager.lightLayer;
      try {
        for (const layer of [0, 1]) {
          manager.lightLayer = layer;
          results.push(await task(manager, layer));
        }
      } finally {
        // Runs even if a task fails. Otherwise, later lighting calls would go to the probe's layer
        // instead of the one that was set before.
        manager.lightLayer = shown;
      }
      return results;
    });
  }

  async function clearLayers(): Promise<string> {
    // An empty list of blocks makes every slot black.
    await eachLightLayer((manager) => writeSlots(manager, []));
    // The page's own colors are dropped too, or it would go on showing colors that the keyboard no
    // longer has.
    state.keyColors.clear();
    page.heWorkspace.renderKeyboard();
    page.core.log("Custom layers cleared", "Both hardware per-key layers were zeroed raw.");
    return "cleared";
  }

  async function dumpPerKey(from = 96, to = 131): Promise<string> {
    const sdk = page.core.sdkExports();
    // Both ends count: 96 to 131 gives 36 keys.
    const keys = Array.from({ length: to - from + 1 }, (_, place) => toSdkKey(sdk, { index: from + place }));
    const dump = async (label: string, read: PerKeyRead) => {
      // A failed read becomes a line of text, so the other reads still run and are printed.
      try {
        // The range is checked again on the reply, which keeps records for other slots out of the
        // output.
        const records = recordsIn(await read(keys)).filter((record) => {
          const index = Number(record.index);
          return index >= from && index <= to;
        });
        const texts = records.map(({ index, ...record }) => `${index}:${JSON.stringify(record)}`);
        return `${label}: ${texts.join("  ") || "no records in range"}`;
      } catch (error) {
        return `${label} failed: ${errorMessage(error)}`;
      }
    };
    // The reads are awaited one after another, so only one request is under way at a time.
    const lines = await page.keymap.inDeviceTurn(async (manager) => [
      await dump("raw triggers", untranslated(manager, "readTriggerData")),
      await dump("raw deadband", untranslated(manager, "readDeadBand")),
      await dump("raw key axis", untranslated(manager, "initKeyAxis")),
    ]);
    return printed(lines);
  }

  async function dumpRightSide(from = 0, to = 131): Promise<string> {
    const keyMap = async (layer: KeyLayer) => {
      const { packets } = await page.keymap.readFirmwareKeyMap(layer, {
        includeFixedFn: layer === "default",
      });
      const slots = parseRawKeymapSlots(packets, from, to, layer);
      // The -1 covers a layer without slots, where `Math.max` would otherwise return -Infinity.
      const end = Math.max(-1, ...slots.keys());
      return `raw ${layer} ${from}-${to} (pages end at ${end}): ${formatRawTuples(slots) || "all empty"}`;
    };
    const lines = [await keyMap("default"), await keyMap("fn")];
    // The range applies to the key maps only. Lit slots are listed for the whole layer.
    const colors = await eachLightLayer(async (manager, layer) => {
      const lit = litSlots(await readColorLayer(manager, layer));
      const slots = lit.map(({ slot, color }) => `${slot}:${color}`).join("  ");
      return `raw custom layer ${layer}: ${slots || "all black"}`;
    });
    return printed([...lines, ...colors]);
  }

  // These keys become the names of the global functions.
  const probes = {
    __ovheProbeRgbSlot: probeSlot,
    __ovheProbeRgbBlocks: probeBlocks,
    __ovheSweepRgbSlots: sweepSlots,
    __ovheClearCustomLayers: clearLayers,
    __ovheDumpRawPerKey: dumpPerKey,
    __ovheDumpRightSide: dumpRightSide,
  };

  return {
    installVo61FieldDiagnostics() {
      // `location.hostname` keeps the brackets around an IPv6 address, so the list has them too.
      if (!LOCAL_HOSTS.includes(location.hostname)) return;
      for (const [name, probe] of Object.entries(probes) as [string, (...values: never[]) => unknown][]) {
        // The connection is checked at each call, not at installation, so the probes can be
        // installed before a keyboard is connected.
        const whenConnected = (...values: never[]) =>
          page.core.hasDevice() ? probe(...values) : NO_KEYBOARD;
        Object.assign(globalThis, { [name]: whenConnected });
      }
    },
  };
}

type PerKeyRead = (keys: readonly object[]) => Promise<unknown>;

/**
 * Returns the SDK's own method, which uses the board's slots. The adapter has replaced it with one that uses layout
 * indexes.
 */
function untranslated(
  manager: HeSdkManager & { __ovRawPerKeyMethods?: Record<string, PerKeyRead> },
  method: "readTriggerData" | "readDeadBand" | "initKeyAxis",
): PerKeyRead {
  // Without a saved original, the manager's current method is used. It is bound because the caller
  // invokes it as a plain function.
  return manager.__ovRawPerKeyMethods?.[method] ?? (manager[method].bind(manager) as unknown as PerKeyRead);
}

function printed(lines: readonly string[]): string {
  const text = lines.join("\n");
  console.info(text);
  return text;
}
