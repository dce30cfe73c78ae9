import {
  type AdvancedKeyPayload,
  type AdvancedKeySlot,
  type HeSdkManager,
  type Placed,
  placed,
  recordsIn,
  type SdkKey,
} from "../../devices/he-keyboard/sdk-types";
import type { SdkKeySource } from "../keys/sdk-keys";
import { advancedTypeOf } from "./bindings";
import { depthBindings } from "./forms";

/** The SDK's save calls by type of advanced key. Other types can only be read. */
export const SAVE = { DKS: "saveDKS", MT: "saveMT", TGL: "saveTGL", RS: "saveRS" } as const;

export type Savable = keyof typeof SAVE;
type MakeKey = (source: SdkKeySource) => SdkKey;

/** Reads the pool of advanced keys. */
export async function readAdvancedPool(manager: HeSdkManager): Promise<AdvancedKeySlot[]> {
  return recordsIn(await manager.initAdvancedKeys()).map((slot) => ({ ...slot, index: Number(slot.index) }));
}

/** Returns whether a slot's content can be replaced, and restored if that fails. */
export function canBeReplaced(slot: AdvancedKeySlot): boolean {
  return advancedTypeOf(slot) in SAVE && Boolean(slot.keys?.length);
}

/** Returns whether a slot's content is known completely. Some SDKs don't report what a DKS does at each depth. */
export function canBeSaved(slot: AdvancedKeySlot): boolean {
  return canBeReplaced(slot) && (advancedTypeOf(slot) !== "DKS" || Boolean(slot.bindings?.length));
}

/**
 * Returns the payload that saves a slot's content again. If the actions of a DKS at each depth are unknown, it gets
 * those of a DKS from Studio.
 */
export function payloadOf(
  { keys = [], duration, travelPoints = [], bindings, ...slot }: AdvancedKeySlot,
  sdkKey: MakeKey,
): AdvancedKeyPayload {
  if (advancedTypeOf(slot) !== "DKS") return { keys: keys.map(sdkKey), ...(duration && { duration }) };
  const known = bindings?.map((binding) => ({ ...binding, key: sdkKey(binding.key) }));
  return { travelPoints, bindings: known ?? depthBindings(keys.map(sdkKey)) };
}

/** Saves an advanced key. Throws unless the keyboard then has it. */
export async function saveSlot(
  manager: HeSdkManager,
  type: Savable,
  payload: AdvancedKeyPayload,
): Promise<Placed<AdvancedKeySlot>> {
  const saved = placed<AdvancedKeySlot>(await manager[SAVE[type]](payload));
  if (saved && (await holds(manager, saved.index))) return saved;
  throw new Error("The keyboard didn't store the advanced key.");
}

/** Replaces a slot's content. If that fails, the slot gets its former content back. */
export async function rewriteSlot(
  manager: HeSdkManager,
  former: AdvancedKeySlot,
  type: Savable,
  payload: AdvancedKeyPayload,
  sdkKey: MakeKey,
): Promise<Placed<AdvancedKeySlot>> {
  const { index } = former;
  try {
    // A slot has to be empty before it is written.
    await manager.delKey(index);
    return await saveSlot(manager, type, { ...payload, index });
  } catch (error) {
    if (!(await holds(manager, index))) {
      await manager[SAVE[advancedTypeOf(former) as Savable]]({ ...payloadOf(former, sdkKey), index });
    }
    throw error;
  }
}

async function holds(manager: HeSdkManager, slot: number): Promise<boolean> {
  return (await readAdvancedPool(manager)).some(({ index }) => index === slot);
}
