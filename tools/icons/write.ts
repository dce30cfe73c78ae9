import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import sharp from "sharp";
import { icoFile } from "./ico";

const PROJECT = resolve(import.meta.dirname, "../..");
/** Folder where the packager looks for pictures. */
const FOLDER = join(PROJECT, "build");
const TRAY_SIZES = [16, 24, 32, 48, 256];

/** Icon for the tray. It has no background, and macOS only uses its shape. */
const TRAY = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="#ff5a1f">
  <circle cx="12" cy="9" r="6.2" fill="none" stroke="#ff5a1f" stroke-width="3.6"/><path d="M3 18.8h18v3.7H3z"/></svg>`;

/** Writes the pictures of the desktop app: "icon" for the tray, "app" for the program itself. */
export async function writeIcons(): Promise<void> {
  mkdirSync(FOLDER, { recursive: true });
  const app = readFileSync(join(PROJECT, "renderer/public/assets/icon-orvanta.svg"), "utf8");
  writeFileSync(join(FOLDER, "icon.png"), await picture(TRAY, 256));
  writeFileSync(
    join(FOLDER, "icon.ico"),
    icoFile(await Promise.all(TRAY_SIZES.map(async (size) => ({ size, png: await picture(TRAY, size) })))),
  );
  writeFileSync(join(FOLDER, "app.png"), await picture(app, 1024));
}

function picture(svg: string, size: number): Promise<Buffer> {
  const drawn = svg
    .replace(/ (width|height)="64"/g, "")
    .replace("<svg", `<svg width="${size}" height="${size}"`);
  return sharp(Buffer.from(drawn)).png({ compressionLevel: 9, palette: false }).toBuffer();
}
