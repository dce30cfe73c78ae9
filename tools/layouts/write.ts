import { mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { layoutFaults, libraryFaults } from "./check";
import { KEY_LIBRARY } from "./key-library";
import { layoutFile } from "./layout-file";
import { LAYOUT_MODELS } from "./models";

const DATA = resolve(import.meta.dirname, "../../renderer/public/data");

/** Returns the text of every data file, by its path in `renderer/public/data`. Throws if a table has a fault. */
export function dataFiles(): Map<string, string> {
  const files = new Map<string, string>();
  refuse("keys.json", libraryFaults(KEY_LIBRARY));
  files.set("keys.json", text({ keysConfig: KEY_LIBRARY }));
  for (const model of LAYOUT_MODELS) {
    const name = `layouts/${model.key}.json`;
    const file = layoutFile(model);
    refuse(name, layoutFaults(file));
    files.set(name, text(file));
  }
  return files;
}

export function writeLayouts(): void {
  mkdirSync(join(DATA, "layouts"), { recursive: true });
  for (const [name, content] of dataFiles()) writeFileSync(join(DATA, name), content);
}

function refuse(name: string, faults: string[]): void {
  if (faults.length) throw new Error(`${name}: ${faults.join("; ")}.`);
}

/** Returns JSON with one key per line, so that a diff shows which keys have changed. */
function text(value: object): string {
  const keys: string[] = [];
  const outline = JSON.stringify(
    value,
    (_name, item) => {
      if (!item || typeof item !== "object" || !("code" in item)) return item;
      return `@${keys.push(JSON.stringify(item)) - 1}@`;
    },
    1,
  );
  return `${outline.replace(/"@(\d+)@"/g, (_mark, place) => keys[Number(place)] ?? "")}\n`;
}
