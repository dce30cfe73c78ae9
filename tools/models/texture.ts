import sharp from "sharp";

/**
 * Returns a drawing as a lossless WebP picture. Flat colors stay exact for every key and need little space. Text must
 * be drawn as paths, because fonts differ between computers.
 */
export async function webpTexture(svg: string): Promise<Uint8Array> {
  return new Uint8Array(await sharp(Buffer.from(svg)).webp({ lossless: true, effort: 6 }).toBuffer());
}
