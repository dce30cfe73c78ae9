import type { Studio } from "../../core/page";
import {
  isEmptyFirmwareMapping,
  type KeyAction,
  sameFirmwareMapping,
} from "../../devices/he-keyboard/controller-modes";
import { type FnRepairPlan, isKnownFnFirmware, planFnRepair } from "../../devices/he-keyboard/fn-layer";
import {
  buildCleanupLayerPackets,
  decodeCleanupLayerPackets,
  type KeymapPacket,
} from "../../devices/he-keyboard/keymap-pages";
import type { FirmwareMapping } from "../../devices/he-keyboard/sdk-types";
import { DT61_FN_LAYER_DEFAULTS, hasFixedFnLayer } from "../keys/display";
import { remapKeyByCode } from "../keys/library";
import { type KeyMapRead, readCleanupLayer, sendPages } from "./layer-io";
import { keyMapSource } from "./mapped-keys";

/** Repairs of the two things that a 61-size board needs: actions on its Fn layer, and a key that reaches it. */
export interface FnRepairs {
  /** Fills an Fn layer that was read empty. Returns whether it did. */
  repairEmptyDt61FnLayer(fnLayer: object | null): Promise<boolean>;
  /**
   * Checks the Main layer that was read, and repairs its Fn key if necessary. Returns whether the key now reaches the
   * Fn layer.
   */
  repairDt61PhysicalFnBinding(defaultLayer: object | null): Promise<boolean>;
}

const WHOLE_LAYER = { includeFixedFn: true };

export function createFnRepairs(studio: Studio): FnRepairs {
  const { state, page } = studio;

  function plan(packets: readonly KeymapPacket[]): FnRepairPlan | null {
    const { layoutName, layout } = state;
    const firmwareModel = page.identity.connectedFirmwareAddressModel();
    return planFnRepair({ layoutName, keys: layout?.keys ?? [], firmwareModel }, packets);
  }

  /** Returns the repairs that a read shows to be necessary, or null if its reports can't be understood. */
  function planFromRead(data: Partial<KeyMapRead> | null): FnRepairPlan | null {
    try {
      return plan(data?.packets ?? []);
    } catch {
      page.core.log(
        "Fn selector check skipped",
        "Firmware did not return the complete right-side mapping pages.",
      );
      return null;
    }
  }

  async function restore(displaced: boolean): Promise<boolean> {
    const label = displaced ? "VO61 native matrix restore" : "Fn selector binding";
    const restored = await page.core.writeHardware(label, () =>
      page.keymap.inKeyMapTurn(async (manager) => {
        // Read the layer again, since a change may have been written after the read that showed the fault.
        const { packets } = await readCleanupLayer(studio, manager, "default", WHOLE_LAYER);
        const repairs = plan(packets)?.repairs ?? new Map<number, FirmwareMapping>();
        if (repairs.size > 0) await sendPages(manager, buildCleanupLayerPackets("default", packets, repairs));
        const read = await readCleanupLayer(studio, manager, "default", WHOLE_LAYER);
        const held = decodeCleanupLayerPackets(read.packets, repairs.keys());
        const refused = [...held].filter(
          ([slot, mapping]) => !sameFirmwareMapping(mapping, repairs.get(slot)),
        );
        if (refused.length > 0) {
          const slots = refused.map(([slot]) => slot).join(", ");
          throw new Error(`VO61 right-side read-back failed at native slots ${slots}.`);
        }
        page.keymap.ingestKeyMap(read, "default");
        return true;
      }),
    );
    return restored ?? false;
  }

  return {
    async repairEmptyDt61FnLayer(data) {
      if (!hasFixedFnLayer(state.layoutName) || !fnLayerIsEmpty(keyMapSource(data))) return false;
      if (!isKnownFnFirmware(page.identity.connectedFirmwareAddressModel())) {
        page.core.log("Fn layer repair skipped", "The connected VO61 firmware topology was not verified.");
        return false;
      }
      const defaults = (state.layout?.keys ?? []).flatMap(({ index, code }) => {
        const mapping = remapKeyByCode(state, DT61_FN_LAYER_DEFAULTS[code] ?? "");
        return mapping ? [{ index, mapping }] : [];
      });
      return defaults.length > 0 && page.keymap.writeKeyMappingsVerified("Fn layer defaults", defaults, "fn");
    },

    async repairDt61PhysicalFnBinding(data) {
      if (!hasFixedFnLayer(state.layoutName)) return false;
      if (!isKnownFnFirmware(page.identity.connectedFirmwareAddressModel())) {
        page.core.log(
          "Fn selector repair skipped",
          "The connected VO61 firmware topology could not be verified; no matrix data was written.",
        );
        return false;
      }
      const found = planFromRead(data);
      if (!found) return false;
      return found.repairs.size === 0 || restore(found.displaced);
    },
  };
}

function fnLayerIsEmpty(layer: ReadonlyMap<number, KeyAction> | null): boolean {
  return layer !== null && [...layer.values()].every(isEmptyFirmwareMapping);
}
