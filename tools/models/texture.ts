import sharp from "sharp";

/** A drawing as a WebP picture. Text must come as paths: fonts differ from machine to machine. */
export async function webpTexture(svg: string, quality = 84): Promise<Uint8Array> {
  return new Uint8Array(
    await sharp(Buffer.from(svg)).webp({ quality, effort: 6, smartSubsample: true }).toBuffer(),
  );
}
