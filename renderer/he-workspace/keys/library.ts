import type { StudioState } from "../../core/state";
import {
  hexadecimal,
  hidCodeOf,
  isObject,
  parseDec,
  parseHex,
  parseNumericCode,
} from "../../devices/he-keyboard/numbers";
import type { KeyRecord, LayoutKey } from "../../registry/key-records";

export interface LibraryKey extends KeyRecord {
  readonly groupName: string;
}

type Library = Pick<StudioState, "fixedGroups">;

/** Returns every action of the key library, in its order. */
export function remapLibrary({ fixedGroups }: Library): LibraryKey[] {
  return fixedGroups.flatMap(({ name, keys }) => keys.map((key) => ({ ...key, groupName: name })));
}

export function remapKeyByCode({ fixedGroups }: Library, code: string): LibraryKey | null {
  for (const { name, keys } of fixedGroups) {
    const key = keys.find((key) => key.code === code);
    if (key) return { ...key, groupName: name };
  }
  return null;
}

/** Returns a text that is the same for two records of the same action. It compares texts, not numbers. */
export function keyIdentity(key: { [Part in keyof KeyRecord]?: string | number }): string {
  return [key.code, key.code1, key.hidCode, key.code3, key.code4].map((part) => part ?? "").join(":");
}

/** Returns the library without duplicate actions. */
export function keyOptionLibrary(state: Library): LibraryKey[] {
  const known = new Map<string, LibraryKey>();
  for (const key of remapLibrary(state)) {
    const identity = keyIdentity(key);
    if (!known.has(identity)) known.set(identity, key);
  }
  return [...known.values()];
}

export function findKeyByCode(
  state: Library & Pick<StudioState, "layout">,
  code: string,
): LibraryKey | LayoutKey | null {
  if (!code) return null;
  return remapKeyByCode(state, code) ?? state.layout?.keys.find((key) => key.code === code) ?? null;
}

/** Returns the name of the plain key with this usage. An unknown usage is returned as it is. */
export function keyNameByHidCode(state: Library, code: string | number | null | undefined): string {
  return plainKeyByUsage(state, code)?.name ?? String(code ?? "-");
}

export function keyCodeByHidCode(state: Library, code: string | number | null | undefined): string {
  return plainKeyByUsage(state, code)?.code ?? "";
}

function plainKeyByUsage(state: Library, code: unknown): LibraryKey | undefined {
  const usage = parseNumericCode(code);
  return keyOptionLibrary(state).find((key) => parseDec(key.code1) === 0 && parseHex(key.hidCode) === usage);
}

/**
 * Returns the code of the library's action with these parts, or "" if there is none. A missing part matches nothing.
 */
export function codeForSdkKeyLike(state: Library, key: unknown): string {
  if (!isObject(key)) return "";
  const parts = [parseDec(key.code1), hidCodeOf(key), hexadecimal(key.code3), parseNumericCode(key.code4)];
  const match = keyOptionLibrary(state).find((known) =>
    [parseDec(known.code1), parseHex(known.hidCode), parseHex(known.code3), parseDec(known.code4)].every(
      (part, place) => part === parts[place],
    ),
  );
  return match?.code ?? "";
}
