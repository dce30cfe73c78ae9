/*
 * Requests the JSON files at the same time and puts their contents into the studio state, while a
 * file that fails only adds its path to the returned list. The reader is a parameter, so callers
 * can supply their own instead of `fetchJson`.
 */
import type { StudioState } from "../../core/state";
import { modelLayoutFiles } from "../../registry";
import type { KeyLibraryFile, RawLayout } from "../../registry/key-records";

export type ReadJson = (path: string) => Promise<unknown>;

export const fetchJson: ReadJson = async (path) => {
  const response = await fetch(path);
  if (!response.ok) throw new Error(`${path} answers ${response.status}.`);
  return response.json();
};

/**
 * Reads the key library and every model's layout. Returns the files that can't be read. The others are used.
 */
export async function loadDataFiles(state: StudioState, readJson: ReadJson): Promise<string[]> {
  const missing: string[] = [];
  const read = async (path: string, keep: (data: unknown) => boolean) => {
    try {
      // `keep` runs inside the `try` as well, so data of the wrong shape, such as null, throws at
      // its first property access and counts as missing.
      if (keep(await readJson(path))) return;
    } catch {
      // The caller reports all missing files together.
    }
    missing.push(path.replace(/^\.\//, ""));
  };

  const layouts = new Map<string, RawLayout>();
  await Promise.all([
    read("./data/keys.json", (data) => {
      const groups = (data as KeyLibraryFile).keysConfig;
      state.fixedGroups = groups.map((group) => ({ ...group, keys: group.keys.map((key) => ({ ...key })) }));
      return true;
    }),
    ...Object.entries(modelLayoutFiles()).map(([modelKey, path]) =>
      read(path, (data) => {
        const layout = data as RawLayout;
        if (!(layout.keys.length > 0)) return false;
        layouts.set(modelKey, layout);
        return true;
      }),
    ),
  ]);
  // Set only after every read has ended, so the state never holds a half-filled map.
  state.rawLayouts = layouts;
  return missing;
}
