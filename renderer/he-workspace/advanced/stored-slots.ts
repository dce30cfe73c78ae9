import type {
  AdvancedKeyPayload,
  AdvancedKeySlot,
  HeSdkManager,
  Placed,
  SdkKey,
} from "../../devices/he-keyboard/sdk-types";
import { listed } from "../../devices/he-keyboard/sdk-types";
import type { SdkKeySource } from "../keys/sdk-keys";
import { advancedTypeOf } from "./bindings";

/** Calls that write an advanced key, by its type. The others can only be read. */
export const SAVE = { DKS: "saveDKS", MT: "saveMT", TGL: "saveTGL", RS: "saveRS" } as const;

type Savable = keyof typeof SAVE;
type MakeKey = (source: SdkKeySource) => SdkKey;

/** Whether all that the keyboard has to be told is known. What a DKS does at which depth isn't told by every SDK. */
export function canBeSaved(slot: AdvancedKeySlot): boolean {
  const type = advancedTypeOf(slot);
  return type in SAVE && Boolean(type === "DKS" ? slot.bindings?.length : slot.keys?.length);
}

/** Returns what a slot's content is saved with. */
export function payloadOf(
  { keys = [], duration, travelPoints = [], bindings = [], ...slot }: AdvancedKeySlot,
  sdkKey: MakeKey,
): AdvancedKeyPayload {
  return advancedTypeOf(slot) === "DKS"
    ? { travelPoints, bindings: bindings.map((binding) => ({ ...binding, key: sdkKey(binding.key) })) }
    : { keys: keys.map(sdkKey), ...(duration && { duration }) };
}

/** Saves an advanced key. Throws unless the keyboard then has it. */
export async function saveSlot(
  manager: HeSdkManager,
  type: Savable,
  payload: AdvancedKeyPayload,
): Promise<Placed<AdvancedKeySlot>> {
  const saved = await manager[SAVE[type]](payload);
  if (!(await holds(manager, saved.index))) throw new Error("The keyboard didn't store the advanced key.");
  return saved;
}

/** Gives a slot other settings. It has its former ones back when that fails. */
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
  return listed(await manager.initAdvancedKeys()).some(({ index }) => index === slot);
}
