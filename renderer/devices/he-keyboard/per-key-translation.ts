import {
  hasNativeSlotTranslation,
  layoutIndexForNativeSlot,
  nativeSlotForLayoutIndex,
} from "./key-addresses";
import { finiteNumber, isObject } from "./numbers";
import type { HeSdkManager } from "./sdk-types";

interface PerKeyMethod {
  /** Positions of the arguments that contain keys. */
  readonly keyArguments: readonly number[];
  readonly answersWithKeys?: boolean;
}

/**
 * The SDK's methods that identify keys by index. Those for whole key maps aren't included: on a board that
 * needs a translation they would overwrite slots without a key, so its key map is sent in raw pages.
 */
const PER_KEY_METHODS = {
  setTrigger: { keyArguments: [0] },
  resetTrigger: { keyArguments: [0] },
  readTriggerData: { keyArguments: [0], answersWithKeys: true },
  setDeadBand: { keyArguments: [0, 1], answersWithKeys: true },
  readDeadBand: { keyArguments: [0], answersWithKeys: true },
  resetDeadBand: { keyArguments: [0] },
  setKeyAxis: { keyArguments: [0], answersWithKeys: true },
  initKeyAxis: { keyArguments: [], answersWithKeys: true },
  setComboKey: { keyArguments: [0] },
  setMacroValue: { keyArguments: [0] },
  setAdvancedKeys: { keyArguments: [0] },
} as const satisfies Partial<Record<keyof HeSdkManager, PerKeyMethod>>;

type Method = (...values: unknown[]) => unknown;
type TranslatedManager = HeSdkManager & {
  __ovNativeSlotTranslation?: boolean;
  /** The SDK's original methods, which use the firmware's slots. */
  __ovRawPerKeyMethods?: Record<string, Method>;
};

/** Wraps the SDK's methods, so that Studio can use layout indexes while the SDK uses the firmware's slots. */
export function installPerKeyTranslation(
  manager: HeSdkManager,
  getLayoutName: () => string,
  getFirmwareModel: () => string,
): void {
  const translated = manager as TranslatedManager;
  if (translated.__ovNativeSlotTranslation) return;
  translated.__ovNativeSlotTranslation = true;
  const rawMethods: Record<string, Method> = {};
  translated.__ovRawPerKeyMethods = rawMethods;

  const methods = manager as unknown as Record<string, Method | undefined>;
  for (const [name, perKey] of Object.entries<PerKeyMethod>(PER_KEY_METHODS)) {
    const raw = methods[name]?.bind(manager);
    if (!raw) continue;
    rawMethods[name] = raw;
    methods[name] = async (...values) => {
      const layoutName = getLayoutName();
      if (!hasNativeSlotTranslation(layoutName)) return raw(...values);
      const firmware = getFirmwareModel();
      const toSlot = (index: number) => nativeSlotForLayoutIndex(layoutName, index, firmware);
      const toIndex = (slot: number) => layoutIndexForNativeSlot(layoutName, slot, firmware);
      const answer = await raw(
        ...values.map((value, place) =>
          perKey.keyArguments.includes(place) ? translatedArgument(value, toSlot) : value,
        ),
      );
      return perKey.answersWithKeys ? translatedAnswer(answer, toIndex) : answer;
    };
  }
}

type Translate = (index: number) => number | null;

/** Translates an argument: a list of keys, or a record that names one in `keyIndex` or `key`. */
function translatedArgument(value: unknown, toSlot: Translate): unknown {
  if (Array.isArray(value)) return translatedKeys(value, toSlot);
  if (!isObject(value)) return value;
  const { key } = value;
  const keyIndex = finiteNumber(value.keyIndex);
  return {
    ...value,
    ...(!Number.isNaN(keyIndex) && { keyIndex: toSlot(keyIndex) }),
    ...(isObject(key) && { key: translatedKeys([key], toSlot)[0] }),
  };
}

function translatedAnswer(answer: unknown, toIndex: Translate): unknown {
  if (Array.isArray(answer)) return translatedKeys(answer, toIndex);
  if (isObject(answer) && Array.isArray(answer.data)) {
    return { ...answer, data: translatedKeys(answer.data, toIndex) };
  }
  return answer;
}

/** Returns translated copies of the keys, without slots that have no key in the layout. */
function translatedKeys(keys: readonly unknown[], translate: Translate): unknown[] {
  return keys.flatMap((key) => {
    const own = isObject(key) ? finiteNumber(key.index) : Number.NaN;
    if (Number.isNaN(own)) return [key];
    const index = translate(own);
    // Keep the prototype, because the SDK may need its own class.
    return index === null ? [] : [Object.assign(Object.create(Object.getPrototypeOf(key)), key, { index })];
  });
}
