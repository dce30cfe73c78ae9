import { productPages } from "./commands/device";
import { programNamed } from "./programs";

/** Firmware files like those that the maker provides, by target and with the real sizes. */
const FILES = [
  { target: "ov75he", model: "VE75VIRADU", bytes: 163_456 },
  { target: "vo61he-al", model: "VO61USQMJDLHEARGB", bytes: 163_410 },
  { target: "vo61he-pl", model: "DT61USQMHMHEARGB", bytes: 163_406 },
];

const FOLDER = "/firmware/";
const DIGESTS = "images.json";

/**
 * Number of bytes in a record. They are inverted and followed by two bytes that are needed only for the
 * transfer.
 */
const RECORD = 48;
const TRAILER = 2;
const TEXT_AT = 0x2000;

/** Answers the page's requests for firmware. Returns null for any other address. */
export function answerFirmware(address: string): Promise<Response> | null {
  const { pathname } = new URL(address, "https://studio.test/");
  const [, name] = pathname.split(FOLDER);
  if (name === DIGESTS) return digests();
  const file = FILES.find(({ target, model }) => name === `${target}-${programNamed(model).version}.bin`);
  return file ? Promise.resolve(new Response(imageFile(file))) : null;
}

async function digests(): Promise<Response> {
  const images = FILES.map(async (file) => {
    const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", imageFile(file)));
    const sha256 = Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
    return [file.target, { sha256 }];
  });
  return Response.json(Object.fromEntries(await Promise.all(images)));
}

/**
 * Returns an image that contains only text. Simulated keyboards start it by its name, but a real one couldn't
 * run it.
 */
function imageFile({ model, bytes }: (typeof FILES)[number]): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(bytes);
  const name = productPages(model, programNamed(model).version)[0] ?? [];
  let offset = 0;
  for (let start = 0; start < bytes; start += RECORD + TRAILER) {
    const end = Math.min(start + RECORD + TRAILER, bytes) - TRAILER;
    for (let at = start; at < end; at += 1, offset += 1) file[at] = 0xff ^ (name[offset - TEXT_AT] ?? 0);
  }
  return file;
}
