import type { AccountPeripheral } from "../../core/state/device-library";
import { PERIPHERAL_KEYBOARD, sameCatalogModel } from "../../registry";

type Records = readonly AccountPeripheral[];

export function accountHasPeripheral(records: Records, type: string, modelKey: string): boolean {
  return records.some(
    ({ peripheral_type, model_key }) =>
      peripheral_type === type &&
      (model_key === modelKey ||
        (type === PERIPHERAL_KEYBOARD
          ? sameCatalogModel(model_key, modelKey)
          : // A card with such a name stands for all devices of its type.
            modelKey.startsWith("orvanta-"))),
  );
}

/** Returns the model's own record. For keyboards, the record of a hardware variant counts too. */
export function accountPeripheralRecord(
  records: Records,
  type: string,
  modelKey: string,
): AccountPeripheral | null {
  const ofType = records.filter(({ peripheral_type }) => peripheral_type === type);
  const own = ofType.find(({ model_key }) => model_key === modelKey);
  if (own || type !== PERIPHERAL_KEYBOARD) return own ?? null;
  return ofType.find(({ model_key }) => sameCatalogModel(model_key, modelKey)) ?? null;
}
