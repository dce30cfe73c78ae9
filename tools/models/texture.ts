import sharp from "sharp";

/**
 * A drawing as a WebP picture, without loss: flat colours stay exact from key to key and take little room. Text must
 * come as paths, since fonts differ from machine to machine.
 */
export async function webpTexture(svg: string): Promise<Uint8Array> {
  return new Uint8Array(await sharp(Buffer.from(svg)).webp({ lossless: true, effort: 6 }).toBuffer());
}
