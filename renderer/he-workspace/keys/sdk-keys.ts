import { parseDec, parseHex } from "../../devices/he-keyboard/numbers";
import type { HeSdkModule, SdkKey } from "../../devices/he-keyboard/sdk-types";

type Value = string | number | null;

/** Anything that can be turned into an SDK key: a layout key, a library record, a stored mapping. */
export interface SdkKeySource {
  index?: Value;
  name?: Value;
  code?: Value;
  code1?: Value;
  hidCode?: Value;
  code3?: Value;
  code4?: Value;
  width?: Value;
  height?: Value;
  x?: Value;
  y?: Value;
  hardwareUnverified?: boolean;
}

/** Returns a key in the SDK's own form. `sdk` is the module of the model in use. */
export function toSdkKey(sdk: Pick<HeSdkModule, "Key">, source: SdkKeySource): SdkKey {
  const key = new sdk.Key();
  key.index = parseDec(source.index);
  key.name = String(source.name ?? "");
  key.code = String(source.code ?? "");
  key.code1 = parseDec(source.code1);
  key.hidCode = parseHex(source.hidCode);
  key.code3 = parseHex(source.code3);
  key.code4 = parseDec(source.code4);
  key.width = pixels(source.width);
  key.height = pixels(source.height);
  key.x = source.x || 0;
  key.y = source.y || 0;
  if ("hardwareUnverified" in source) key.hardwareUnverified = Boolean(source.hardwareUnverified);
  return key;
}

function pixels(value: Value | undefined): number {
  return Number.parseFloat(String(value)) || 0;
}
