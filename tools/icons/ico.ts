const HEADER = 6;
const ENTRY = 16;

/** Returns a Windows icon made of PNG pictures: a header, an entry for each picture, the pictures. */
export function icoFile(pictures: readonly { size: number; png: Buffer }[]): Buffer {
  const index = Buffer.alloc(HEADER + ENTRY * pictures.length);
  index.writeUInt16LE(1, 2); // an icon, not a cursor
  index.writeUInt16LE(pictures.length, 4);
  let offset = index.length;
  pictures.forEach(({ size, png }, number) => {
    const at = HEADER + ENTRY * number;
    index.writeUInt8(size % 256, at); // 0 means 256
    index.writeUInt8(size % 256, at + 1);
    index.writeUInt16LE(1, at + 4); // planes
    index.writeUInt16LE(32, at + 6); // bits per pixel
    index.writeUInt32LE(png.length, at + 8);
    index.writeUInt32LE(offset, at + 12);
    offset += png.length;
  });
  return Buffer.concat([index, ...pictures.map(({ png }) => png)]);
}
