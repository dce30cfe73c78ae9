/*
 * Writes the game icons and then the product pictures as WebP files in the public folder. Each
 * product is photographed once, and its raw RGBA pixels are cropped, resized and placed on a sheet
 * separately for each of its files. Files are written one by one, so an error leaves the earlier
 * ones in place.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import sharp, { type Sharp } from "sharp";
import type { Picture, PictureFile } from "./files";
import { gameIcons } from "./game-icons";
import { HEADSET_PICTURES } from "./headset";
import { HERO } from "./hero";
import { KEYBOARD_PICTURES } from "./keyboards";
import { MOUSE_PICTURES } from "./mice";
import { type Photograph, photographer } from "./photographer";

const PUBLIC = resolve(import.meta.dirname, "../../renderer/public");

const PICTURES: readonly Picture[] = [HERO, ...KEYBOARD_PICTURES, ...MOUSE_PICTURES, ...HEADSET_PICTURES];

/** Takes pictures of the products. Their model files must exist. */
export async function writePictures(pictures = PICTURES): Promise<void> {
  for (const [path, icon] of await gameIcons()) write(path, icon);
  const studio = await photographer();
  try {
    for (const { shot, files } of pictures) {
      const photo = await studio.photograph(await shot());
      for (const file of files) await writePicture(photo, file);
    }
  } finally {
    await studio.leave();
  }
}

async function writePicture({ width, height, pixels }: Photograph, file: PictureFile): Promise<void> {
  const { path, scale = 1, left = 1, sheet, quality = 86, mostBytes = Number.POSITIVE_INFINITY } = file;
  // `left` is the share of the width to keep, counted from the left edge. For a photo 1600 pixels
  // wide, 0.5 keeps 800, and a `scale` of 0.5 then makes that 400, with the height in proportion.
  const size = { width: Math.round(width * left), height };
  let picture = sharp(pixels, { raw: { width, height, channels: 4 } }).extract({ left: 0, top: 0, ...size });
  if (scale !== 1) picture = picture.resize(Math.round(size.width * scale));
  // The picture is rendered here because `onSheet` needs its real size after cropping and resizing
  // to work out the margins.
  if (sheet) picture = onSheet(await picture.raw().toBuffer({ resolveWithObject: true }), sheet);
  const content = await picture
    .webp({ quality, alphaQuality: 90, effort: 6, smartSubsample: true })
    .toBuffer();
  if (content.length > mostBytes) throw new Error(`${path} takes ${content.length} bytes.`);
  write(path, content);
}

function write(path: string, content: Uint8Array): void {
  mkdirSync(dirname(join(PUBLIC, path)), { recursive: true });
  writeFileSync(join(PUBLIC, path), content);
  console.log(`  ${path}`);
}

function onSheet(
  { data, info: { width, height } }: { data: Buffer; info: { width: number; height: number } },
  sheet: readonly [width: number, height: number],
): Sharp {
  // An odd remainder goes to the right or bottom: 101 spare pixels become 50 and 51, so the
  // sheet's size is met exactly. The picture must fit on the sheet, because sharp rejects negative
  // margins.
  const [left, top] = [Math.floor((sheet[0] - width) / 2), Math.floor((sheet[1] - height) / 2)];
  return sharp(data, { raw: { width, height, channels: 4 } }).extend({
    left,
    top,
    right: sheet[0] - width - left,
    bottom: sheet[1] - height - top,
    background: "#0000",
  });
}
