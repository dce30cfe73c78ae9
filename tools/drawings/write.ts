/*
 * Draws every product picture and the landing page's keyboard, and writes them as SVG files into
 * the renderer's assets. Existing files are overwritten.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { KEYBOARD_FINISHES } from "./finishes";
import { headsetDrawing } from "./headset";
import { heroDrawing } from "./hero";
import { keyboardDrawing } from "./keyboard";
import { MICE, mouseDrawing } from "./mouse";

const ASSETS = resolve(import.meta.dirname, "../../renderer/assets");
const PRODUCTS = join(ASSETS, "products");

export function writeDrawings(): void {
  mkdirSync(PRODUCTS, { recursive: true });
  // Model key and finish together form the file name, so a pair that occurs twice in the table
  // would leave only its last picture.
  for (const [modelKey, finish, colours] of KEYBOARD_FINISHES) {
    write(modelKey, finish, keyboardDrawing(modelKey, colours));
  }
  for (const finish of ["black", "white"] as const) {
    for (const mouse of MICE) write(mouse.modelKey, finish, mouseDrawing(mouse, finish));
    write("OVCORDA", finish, headsetDrawing(finish));
  }
  writeFileSync(join(ASSETS, "landing-keyboard.svg"), heroDrawing());
}

function write(modelKey: string, finish: string, drawing: string): void {
  // For example, PB318 in black becomes PB318-black.svg.
  writeFileSync(join(PRODUCTS, `${modelKey}-${finish}.svg`), drawing);
}
